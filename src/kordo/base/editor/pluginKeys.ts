import { PluginKey } from 'prosemirror-state';

/**
 * The keys of the plugins that others talk to: they read such a plugin's state, or put a meta on its key.
 * A plugin that nobody else knows keeps its key to itself.
 */
export const pluginKeys = {
  editor: new PluginKey('editor'),
  noteWidth: new PluginKey('note-width'),
  darkmode: new PluginKey('darkmode'),
  changes: new PluginKey('changes'),
  /** The drag that is under way over the note. */
  dragDrop: new PluginKey('dragdrop'),
  caretLocation: new PluginKey('caretlocation'),
  /** The binding of a real-time note to its shared document. */
  ySync: new PluginKey('y-sync'),
  /** Undo in a real-time note: `undoManager`, and whether it has something in `hasUndoOps` and `hasRedoOps`. */
  yUndo: new PluginKey('y-undo'),
  /** Where the others of a real-time note are; blocks publish on it where the local user is. */
  remoteCursor: new PluginKey('remote-cursor'),
  link: new PluginKey('link'),
  comment: new PluginKey('comment'),
  crypt: new PluginKey('crypt'),
  bookmark: new PluginKey('bookmark'),
  baiduMap: new PluginKey('baidumap'),
  find: new PluginKey('find'),
  findBlock: new PluginKey('findBlock'),
  search: new PluginKey('search'),
  /** The matches of the search-and-replace dialog. */
  searchHighlight: new PluginKey('searchHighlight'),
  /** The name is spelt so in its metas. */
  formatPainter: new PluginKey('formatpatiner'),
  virtualSelection: new PluginKey('virtualselection'),
  insertMenu: new PluginKey('insertMenu'),
  selectMenu: new PluginKey('selectMenu'),
  tableContent: new PluginKey('tablecontent'),
} as const;
