export {}; // phones press what has the focus by themselves
