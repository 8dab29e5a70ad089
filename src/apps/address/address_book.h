#pragma once

// The address book: cards of companies and of the persons who work there, in the order of their
// readings. A card lies in the public part or in one book, which has rights of its own; a person of
// the public part can be private to one user. One rule says who may read a card (card_access.h).
//
// Its operations are the namespace AddressLogic, spread over the modules of this folder: lists/
// pages and searches the cards, editing/ changes them, personal/ is what each user keeps for
// himself. The store "Address":
//
//   "Company", "Person"         a child for the setting of each standard field; "Items", the custom
//                               items; "Cards", every card of that kind, whatever its book
//   "Company" relation "Index"  companies by "NameKey"
//   relations "CompanyIndex", "PersonIndex"   cards by "Key", made of the reading
//   relation "SignIndex"        companies by their code
//   "Mails"                     entries with a person's "PID", by mail address
//   "Books"                     each with the relations "Persons" and "Companies"
//
// The root stands for the public part, and has in common with each book:
//
//   "Access", "Authorize", "Managers"   who may read, write and manage it
//   "Queries"                   saved searches
//   "Users"                     by user id: "Groups", his groups of persons; the relation
//                               "CompanyIndex", the companies in his charge; and at the root the
//                               relation "PersonIndex", his private persons

// The stored classes, and what a new installation starts with.
void RegisterAddressBook();
