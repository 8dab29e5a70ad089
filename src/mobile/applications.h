#pragma once

// Enters the stored classes, hooks and handlers of every application, in the order of the layers.
void RegisterApplications();
