/*
 * Runs random steps on a stored project and on a small model of it, and compares the two after
 * every step. A step draws its data, sends the request through Act as a random user, then changes
 * nodes and notices by the rules the store is expected to follow. Tell adds news for users and
 * Touch clears the read news of the acting user, so both rely on the actor that Act has set.
 * Compare walks the stored tree and each user's lists. At the end the project is deleted, and the
 * store must hold the same kinds of objects as at the start.
 */
#include <map>

#include "apps/users/user_logic.h"
#include "foundation/values/flag.h"
#include "objectdb/stores/database.h"
#include "project_site.h"
#include "server/stored.h"
#include "support/random_steps.h"

namespace {

enum class Kind { kProject, kTheme, kTask, kDocument };

struct Node {
  Kind kind;
  // The parent is 0 for the project itself, which ends every climb through the tree.
  uint32_t parent = 0;
  // Days of the month, both inclusive. Documents have no period and leave them at 0.
  int32_t first = 0;
  int32_t last = 0;
  uint32_t leader = 0;
  // A task's members, or a document's readers.
  Ids users{};
  bool is_started = false;
  // The time of a document's last edit, to which its news falls back when later comments are
  // deleted.
  int32_t edited = 0;
  // Their times by id.
  std::map<uint32_t, int32_t> comments{};
};

// News of one node for one user. A user has at most one notice for a node, and his list runs from
// the newest to the oldest.
struct Notice {
  uint32_t id;
  int32_t time;
};

// The project as plain data. Every step does the same to it and to the store.
class ProjectModel : public ProjectSite {
 protected:
  ProjectModel() { nodes[root] = {Kind::kProject, 0, 1, 31, taro}; }

  template <class Work>
  auto Act(Work work) {
    // The actor may be any user who still exists, member or not. Tell and Touch need him after the
    // request.
    actor = chance.Pick(users);
    // Time often stands still, so steps also share a time stamp. The steps read the stamp after
    // the request, which is why the clock moves before it.
    if (chance.OneIn(3)) site.PassTime(1);
    return site.Post(actor, work);
  }

  uint32_t Pick(std::initializer_list<Kind> kinds) {
    Ids ids;
    for (const auto& [id, node] : nodes) {
      if (std::ranges::count(kinds, node.kind)) ids.push_back(id);
    }
    // 0 means that no such node exists, and most steps then do nothing.
    return ids.empty() ? 0 : chance.Pick(ids);
  }
  uint32_t PickBranch() { return Pick({Kind::kProject, Kind::kTheme}); }
  // Drops each user with a chance of one in three, so the choice can be empty and can contain
  // users who are not members.
  Ids PickUsers() {
    Ids chosen = users;
    std::erase_if(chosen, [&](uint32_t) { return chance.OneIn(3); });
    return chosen;
  }
  // Draws a period inside that of the parent: under a parent of 5 to 20, first may be 12 and last
  // then lies from 12 to 20.
  Node PickPlace(Kind kind) {
    const uint32_t parent = PickBranch();
    const int32_t first = chance.Between(nodes[parent].first, nodes[parent].last);
    return {kind, parent, first, chance.Between(first, nodes[parent].last), chance.Pick(users)};
  }
  static HProperties Describe(const Node& node) {
    return FormOf({{"Pos", node.parent}, {"Name", "node"}, {"LID", node.leader}}, node.users);
  }

  Ids ListChildren(uint32_t parent) const {
    Ids ids;
    for (const auto& [id, node] : nodes) {
      if (node.parent == parent) ids.push_back(id);
    }
    return ids;
  }
  bool LiesIn(uint32_t id, uint32_t above) {
    return id == above || (id && LiesIn(nodes[id].parent, above));
  }
  // Pulls the periods below a node into its own, level by level. Under a parent of 8 to 22 a child
  // of 3 to 12 becomes 8 to 12, and one of 1 to 5 becomes 8 to 8.
  void Fit(uint32_t parent) {
    for (const uint32_t id : ListChildren(parent)) {
      if (nodes[id].kind == Kind::kDocument) continue;
      for (int32_t* day : {&nodes[id].first, &nodes[id].last}) {
        *day = std::clamp(*day, nodes[parent].first, nodes[parent].last);
      }
      Fit(id);
    }
  }
  void Erase(uint32_t id) {
    // Children go first, while their parent can still be looked up, and their notices go with
    // them.
    for (const uint32_t child : ListChildren(id)) Erase(child);
    for (const uint32_t user : users) Withdraw(user, id);
    nodes.erase(id);
  }

  bool IsListed(uint32_t user, uint32_t id) {
    return std::ranges::count(notices[user], id, &Notice::id);
  }
  // Reading at the very time of the news counts as reading it. A node that was not read yet has
  // the time 0.
  bool WasRead(uint32_t user, const Notice& notice) { return read[user][notice.id] >= notice.time; }
  void Withdraw(uint32_t user, uint32_t id) {
    std::erase_if(notices[user], [&](const Notice& notice) { return notice.id == id; });
  }
  void Tell(const Ids& told, uint32_t id) {
    for (const uint32_t user : told) {
      // Neither the user who acts nor one outside the project is told.
      if (user == actor || !HasId(members, user)) continue;
      // Newer news replaces the old notice and moves to the front.
      Withdraw(user, id);
      notices[user].insert(notices[user].begin(), {id, site.GetTimeStamp()});
    }
  }
  // Read notices stay in the list until their user next changes something. Read therefore does not
  // call this.
  void Touch() {
    std::erase_if(notices[actor], [&](const Notice& notice) { return WasRead(actor, notice); });
  }
  Ids KeepMembers(Ids ids) const {
    std::erase_if(ids, [&](uint32_t id) { return !HasId(members, id); });
    return ids;
  }

  void ChangeProject() {
    Node& own = nodes[root];
    own = {Kind::kProject, 0, chance.Between(1, 8), chance.Between(22, 31), chance.Pick(users)};
    const Ids chosen = PickUsers();
    HProperties form = FormOf({{"Name", "Launch"}, {"UID", own.leader}});
    // Every user gets a field, empty for those not chosen, so the form replaces the whole
    // membership.
    for (const uint32_t user : users)
      form.SetValue(HValue(user).GetString(), TrueOrEmpty(HasId(chosen, user)));
    Act([&] { ModifyProject(project, form, Days(own.first, own.last)); });
    for (const uint32_t user : members) {
      if (HasId(chosen, user)) continue;
      notices[user].clear();
      for (auto& [id, node] : nodes) {
        // Users who leave are taken off the documents they read but stay on their tasks. A task
        // can thus have members who no longer belong to the project.
        if (node.kind == Kind::kDocument) std::erase(node.users, user);
      }
    }
    members = chosen;
    Fit(root);
    Touch();
  }

  void AddTheme() {
    const Node theme = PickPlace(Kind::kTheme);
    nodes[Act([&] {
      return EntryTheme(project, Describe(theme), Days(theme.first, theme.last));
    })] = theme;
    Touch();
  }

  void MoveTheme() {
    const uint32_t id = Pick({Kind::kTheme});
    if (!id) return;
    const Node theme = PickPlace(Kind::kTheme);
    const int32_t error = ErrorOf([&] {
      Act([&] { ModifyTheme(project, id, Describe(theme), Days(theme.first, theme.last)); });
    });
    // The new parent may be the theme itself or lie below it, which must be refused. The model
    // then stays as it was.
    ASSERT_EQ(error, LiesIn(theme.parent, id) ? 16203 : 0);
    if (error) return;
    nodes[id] = theme;
    Fit(id);
    Touch();
  }

  // The ids of the copies, in pairs with those of their sources.
  void PairCopies(HObject& source, HObject& copy, uint32_t left_out,
                  std::vector<std::pair<uint32_t, uint32_t>>& pairs) const {
    for (const char* relation : {kTasks, kThemes}) {
      std::vector<HObject*> sources = ListRelated(source, relation);
      // A copy can be placed inside its own source and then appears among the source's children,
      // where it has no counterpart.
      std::erase_if(sources, [&](HObject* node) { return node->GetOID() == left_out; });
      const std::vector<HObject*> copies = ListRelated(copy, relation);
      ASSERT_EQ(copies.size(), sources.size());
      for (size_t i = 0; i < copies.size(); ++i) {
        // A pair is noted before those below it, so CopyTheme knows the copy of a parent by the
        // time it meets the children.
        pairs.emplace_back(sources[i]->GetOID(), copies[i]->GetOID());
        PairCopies(*sources[i], *copies[i], left_out, pairs);
      }
    }
  }

  void CopyTheme() {
    const uint32_t source = Pick({Kind::kTheme});
    // A copy can nearly double the tree, so large trees are left alone.
    if (!source || nodes.size() > 30) return;
    const Node theme = PickPlace(Kind::kTheme);
    HProperties form = Describe(theme);
    form.SetValue("Child", 1);
    form.SetValue("AID", source);
    std::vector<std::pair<uint32_t, uint32_t>> pairs;
    const uint32_t id = Act([&] {
      const uint32_t made = EntryTheme(project, form, Days(theme.first, theme.last));
      PairCopies(Theme(source), Theme(made), made, pairs);
      return made;
    });
    nodes[id] = theme;
    Touch();
    std::map<uint32_t, uint32_t> copies{{source, id}};
    for (const auto& [from, to] : pairs) {
      // Copied tasks lose members who have left the project, and their start. Documents are not
      // copied, as PairCopies follows tasks and themes.
      Node copy = nodes.at(from);
      copy.parent = copies.at(copy.parent);
      copy.users = KeepMembers(copy.users);
      copy.is_started = false;
      nodes[copies[from] = to] = copy;
      Tell(copy.users, to);
    }
    Fit(id);
  }

  void AddTask() {
    Node task = PickPlace(Kind::kTask);
    task.users = PickUsers();
    const uint32_t id =
        Act([&] { return EntryTask(project, Describe(task), Days(task.first, task.last)); });
    // The form names all chosen users, but the store is expected to take just the members.
    task.users = KeepMembers(task.users);
    nodes[id] = task;
    Tell(task.users, id);
    Touch();
  }

  void ChangeTask() {
    const uint32_t id = Pick({Kind::kTask});
    if (!id) return;
    Node task = PickPlace(Kind::kTask);
    task.users = PickUsers();
    Act([&] { ModifyTask(project, id, Describe(task), Days(task.first, task.last), {}); });
    // A copy, because the node is overwritten below.
    const Ids before = nodes[id].users;
    for (const uint32_t user : before) {
      if (!HasId(task.users, user)) Withdraw(user, id);
    }
    // Who was on the task may stay even after leaving the project. A newcomer has to be a member.
    std::erase_if(task.users,
                  [&](uint32_t user) { return !HasId(before, user) && !HasId(members, user); });
    for (const uint32_t user : task.users) {
      // A newcomer can already have a notice, since Start also tells the leader of the branch.
      // That notice keeps its time and place.
      if (!HasId(before, user) && !IsListed(user, id)) Tell({user}, id);
    }
    // The new node is not started, as the change is sent with an empty last argument.
    nodes[id] = task;
    Touch();
  }

  void Start() {
    const uint32_t id = Pick({Kind::kTask});
    if (!id) return;
    Act([&] { StartTask(project, id, Day(10)); });
    nodes[id].is_started = true;
    // A leader who is also on the task is told twice, but Tell leaves him one notice.
    Tell({nodes[nodes[id].parent].leader}, id);
    Tell(nodes[id].users, id);
    Touch();
  }

  void AddDocument() {
    Node document{Kind::kDocument, Pick({Kind::kProject, Kind::kTheme, Kind::kTask})};
    document.users = PickUsers();
    const uint32_t id = Act([&] {
      return MakeDocument(document.parent, "paper", document.users, Upload("a.txt", "a"));
    });
    document.edited = site.GetTimeStamp();
    nodes[id] = document;
    // Readers outside the project stay on the new document without being told. They are dropped
    // when it is edited or the project changes.
    Tell(document.users, id);
    Touch();
  }

  void EditDocument() {
    const uint32_t id = Pick({Kind::kDocument});
    if (!id) return;
    Node& document = nodes[id];
    document.parent = Pick({Kind::kProject, Kind::kTheme, Kind::kTask});
    Act([&] {
      LoadDocumentToDraft(project, id);
      ModifyDocument(project, id, document.parent, "");
    });
    document.users = KeepMembers(document.users);
    document.edited = site.GetTimeStamp();
    Tell(document.users, id);
    Touch();
  }

  void Comment() {
    const uint32_t id = Pick({Kind::kDocument});
    if (!id) return;
    const uint32_t comment = Act([&] {
      Upload("b.txt", "b");
      AddArguments({{"File", CallCommand("Util", "Upload")}});
      return AddComment(project, id, {});
    });
    nodes[id].comments[comment] = site.GetTimeStamp();
    Tell(nodes[id].users, id);
    Touch();
  }

  void TakeBackComment() {
    const uint32_t id = Pick({Kind::kDocument});
    if (!id || nodes[id].comments.empty()) return;
    Node& document = nodes[id];
    const uint32_t comment = chance.Pick(document.comments).first;
    Act([&] { DeleteComment(project, id, comment); });
    document.comments.erase(comment);
    // News falls back to the latest time that is left. With an edit at 10 and comments at 12 and
    // 15, deleting the last turns a notice of 15 into 12, so a user who read at 13 has nothing
    // new. The notice keeps its place in the list.
    int32_t latest = document.edited;
    for (const auto& [other, time] : document.comments) latest = std::max(latest, time);
    for (const uint32_t user : document.users) {
      for (Notice& notice : notices[user]) {
        if (notice.id == id) notice.time = std::min(notice.time, latest);
      }
    }
    Touch();
  }

  void Read() {
    const uint32_t id = Pick({Kind::kTask, Kind::kDocument});
    Act([&] { SetReadTime(project, id); });
    // Without a task or document the id is 0, which no notice has, so the entry changes nothing.
    read[actor][id] = site.GetTimeStamp();
  }

  void Delete() {
    const uint32_t id = Pick({Kind::kTheme, Kind::kTask, Kind::kDocument});
    if (!id) return;
    const Kind kind = nodes[id].kind;
    Act([&] {
      (kind == Kind::kTheme  ? DeleteTheme
       : kind == Kind::kTask ? DeleteTask
                             : DeleteDocument)(project, id);
    });
    Erase(id);
    Touch();
  }

  // The nodes keep the user's id as member, reader or leader, and the comparison expects the same
  // of the store.
  void DeleteUser(uint32_t user) {
    site.Post("taro", [&] { UserLogic::DeleteUser(user); });
    std::erase(users, user);
    std::erase(members, user);
  }

  // Answers how many nodes it has met.
  size_t CompareTree(HObject& stored, uint32_t parent) {
    // A stored node that the model does not know makes at throw. The reverse, a node missing from
    // the store, shows in the count.
    const Node& node = nodes.at(stored.GetOID());
    EXPECT_EQ(node.parent, parent);
    if (node.kind != Kind::kDocument) {
      EXPECT_EQ(GetPeriod(stored), Days(node.first, node.last));
      EXPECT_TRUE(!parent || IsWithinPeriod(*FindParent(stored), GetPeriod(stored)));
    }
    // Readers and members can share one list here, since a node of the model has a single list for
    // both.
    Ids stored_users = ListReaders(stored);
    for (HObject* member : ListRelated(stored, kMembers))
      stored_users.push_back(GetId(*member, "UID"));
    EXPECT_THAT(stored_users, testing::UnorderedElementsAreArray(node.users));
    EXPECT_EQ(HasValue(stored, "Start"), node.is_started);
    size_t count = 1;
    for (const char* relation : {kThemes, kTasks, kDocuments}) {
      for (HObject* child : ListRelated(stored, relation))
        count += CompareTree(*child, stored.GetOID());
    }
    return count;
  }

  void Compare() {
    site.Get("taro", [&] { EXPECT_EQ(CompareTree(GetProject(project), 0), nodes.size()); });
    size_t files = 0;
    for (const auto& [id, node] : nodes)
      files += (node.kind == Kind::kDocument) + node.comments.size();
    EXPECT_EQ(ListFiles().size(), files);
    for (const uint32_t user : users) {
      std::map<Kind, Ids> unread;
      for (const Notice& notice : notices[user]) {
        if (!WasRead(user, notice)) unread[nodes.at(notice.id).kind].push_back(notice.id);
      }
      site.Get(user, [&] {
        EXPECT_EQ(
            CallCommand("Personal", "GetNotifiedProjectIds").GetObject()->GetProperty("Count"),
            HValue(!unread.empty()));
        // The order counts too, newest first.
        EXPECT_EQ(IdsOf(GetProject(project).GetObject("TaskNotified")), unread[Kind::kTask]);
        EXPECT_EQ(IdsOf(GetProject(project).GetObject("DocNotified")), unread[Kind::kDocument]);
        // The flag stands as long as a notice is listed, even one that was read, unlike the unread
        // lists above.
        EXPECT_EQ(HasId(ListFlaggedProjects(user), project), !notices[user].empty());
      });
    }
  }

  // But for the records of users, with their flags.
  std::multiset<std::string> ListStoredClasses() const {
    return site.Post("taro", [&] {
      for (const uint32_t user : {taro, hanako, jiro, ken}) {
        // Flagging and unflagging makes sure that every user has such a record, at the start and
        // at the end alike. Otherwise a record made by the steps would look like something left
        // behind.
        FlagProjectForUser(0, user);
        UnflagProjectForUser(0, user);
      }
      std::multiset<std::string> classes;
      HDatabase& store = *AsPersist(&GetRoot())->GetDatabase();
      for (uint32_t id = 1; id <= store.GetLastOID(); ++id) {
        // Ids of deleted objects answer null and are skipped.
        if (const HPersist* object = store.GetObject(id)) classes.insert(object->GetClassName());
      }
      return classes;
    });
  }

  Chance chance;
  Ids users{taro, hanako, jiro, ken};
  // ken starts outside the project, so the steps also meet a user who is not a member.
  Ids members{taro, hanako, jiro};
  uint32_t actor = 0;
  std::map<uint32_t, Node> nodes;
  // By user.
  std::map<uint32_t, std::vector<Notice>> notices;
  std::map<uint32_t, std::map<uint32_t, int32_t>> read;
};

TEST_F(ProjectModel, TheTreeAndWhatIsNewFollowEveryStep) {
  const std::vector<Chance::Step> steps = {
      {"change the project", 1, [&] { ChangeProject(); }},
      {"add a theme", 2, [&] { AddTheme(); }},
      {"move a theme", 2, [&] { MoveTheme(); }},
      {"copy a theme", 1, [&] { CopyTheme(); }},
      {"add a task", 3, [&] { AddTask(); }},
      {"change a task", 2, [&] { ChangeTask(); }},
      {"start a task", 2, [&] { Start(); }},
      {"add a document", 2, [&] { AddDocument(); }},
      {"edit a document", 1, [&] { EditDocument(); }},
      {"comment", 3, [&] { Comment(); }},
      {"delete a comment", 2, [&] { TakeBackComment(); }},
      {"read", 8, [&] { Read(); }},
      {"delete", 3, [&] { Delete(); }},
  };
  const auto with_one_empty_project = ListStoredClasses();
  chance.TakeSteps(200, steps, [&] { Compare(); });
  // The second half runs on a tree that may still name a deleted user.
  DeleteUser(jiro);
  chance.TakeSteps(200, steps, [&] { Compare(); });

  site.Post("taro", [&] {
    SetLogo(project, Upload("logo.gif", kGif));
    DeleteProject(project);
    for (const uint32_t user : {taro, hanako, jiro, ken})
      EXPECT_THAT(ListFlaggedProjects(user), IsEmpty());
    // The first listing was made with one empty project in the store, so the last one needs one as
    // well.
    MakeProject("Next", {});
  });
  EXPECT_THAT(ListFiles(), IsEmpty());
  EXPECT_EQ(ListStoredClasses(), with_one_empty_project);
}

}  // namespace
