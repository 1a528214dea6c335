export {}; // phones keep the place by themselves
