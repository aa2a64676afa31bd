/** What the clipper's scripts mean by these names is what the language has, also in a page that has replaced it. */
export const builtInNames = [
  'Array',
  'CSS',
  'Date',
  'JSON',
  'Map',
  'Math',
  'Node',
  'Number',
  'Object',
  'Reflect',
  'RegExp',
  'Set',
  'String',
  'URL',
  'WeakMap',
] as const;
