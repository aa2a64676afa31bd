import { PluginKey } from 'prosemirror-state';

/** What each plugin keeps, under the name of its key: the plugin's own module adds it. */
// biome-ignore lint/suspicious/noEmptyInterface: filled from above
export interface PluginStates {}

/**
 * The keys of the plugins that others talk to: they read such a plugin's state, or put a meta on its key.
 * A plugin that nobody else knows keeps its key to itself.
 */
export const pluginKeys = {
  editor: new PluginKey<PluginStates['editor']>('editor'),
  noteWidth: new PluginKey<PluginStates['noteWidth']>('note-width'),
  /** Whether the user has chosen the selected block; as a meta, that this transaction's selection is such a choice. */
  chosenBlock: new PluginKey<PluginStates['chosenBlock']>('chosen-block'),
  darkmode: new PluginKey<PluginStates['darkmode']>('darkmode'),
  changes: new PluginKey<PluginStates['changes']>('changes'),
  /** The drag that is under way over the note. */
  dragDrop: new PluginKey<PluginStates['dragDrop']>('dragdrop'),
  caretLocation: new PluginKey<PluginStates['caretLocation']>('caretlocation'),
  /** The binding of a real-time note to its shared document. */
  ySync: new PluginKey<PluginStates['ySync']>('y-sync'),
  /** Undo in a real-time note: `undoManager`, and whether it has something in `hasUndoOps` and `hasRedoOps`. */
  yUndo: new PluginKey<PluginStates['yUndo']>('y-undo'),
  /** Where the others of a real-time note are; blocks publish on it where the local user is. */
  remoteCursor: new PluginKey<PluginStates['remoteCursor']>('remote-cursor'),
  link: new PluginKey<PluginStates['link']>('link'),
  comment: new PluginKey<PluginStates['comment']>('comment'),
  crypt: new PluginKey<null>('crypt'),
  bookmark: new PluginKey<null>('bookmark'),
  baiduMap: new PluginKey<null>('baidumap'),
  find: new PluginKey<PluginStates['find']>('find'),
  findBlock: new PluginKey<PluginStates['findBlock']>('findBlock'),
  search: new PluginKey<PluginStates['search']>('search'),
  /** The matches of the search-and-replace dialog. */
  searchHighlight: new PluginKey<PluginStates['searchHighlight']>('searchHighlight'),
  /** The name is spelt so in its metas. */
  formatPainter: new PluginKey<PluginStates['formatPainter']>('formatpatiner'),
  virtualSelection: new PluginKey<PluginStates['virtualSelection']>('virtualselection'),
  insertMenu: new PluginKey<PluginStates['insertMenu']>('insertMenu'),
  selectMenu: new PluginKey<PluginStates['selectMenu']>('selectMenu'),
  tableContent: new PluginKey<PluginStates['tableContent']>('tablecontent'),
} as const;
