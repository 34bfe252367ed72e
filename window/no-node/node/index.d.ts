// Found in place of Node's types when the declarations of some package ask for them: the window has no Node.
