/** Each program's rooms, from the ground floor up. A room may use the floors below it, and `src/common`. */
export const floors = {
  kordo: [
    ['base'],
    [
      ...['text', 'links', 'search', 'code', 'tables', 'media', 'cards', 'callout', 'marker', 'crypt'],
      ...['clipboard', 'menus', 'outline', 'export', 'note', 'collab', 'ai'],
    ],
    ['shell'],
  ],
  dravo: [
    ['base'],
    ['content', 'commands', 'tables', 'todos', 'comments', 'contactCards', 'realtime'],
    ['media', 'tasks'],
    ['shell'],
  ],
  mindmap: [['base'], ['core', 'outline'], ['page']],
  brimPattern: [['store', 'looks'], ['gallery'], ['template-manager'], ['pages'], ['shell']],
  clipper: [
    ['page'],
    ['queryLib', 'utils'],
    ['detect'],
    ['nextPage'],
    ['pageInfo'],
    ['serializer', 'start'],
    ['site'],
    ['scripts'],
  ],
  knowledgegraph: [
    ['base', 'texts'],
    ['data'],
    ['store', 'layout'],
    ['host', 'painter'],
    ['render'],
    ['views'],
  ],
  comm_engine: [['bridge'], ['records'], ['environment'], ['content'], ['state'], ['updates'], ['engine']],
  mediaPage: [['base'], ['texts'], ['bridge'], ['overlays', 'recording'], ['views']],
};
