/*
 * Sets the font of the selection and reports the one in effect. A chosen font is first tried as
 * the title font of a smart table's column; otherwise it becomes a mark, and a font that isn't
 * built in is fetched on the way. Fetching runs on its own, so the mark is set without waiting for
 * the file. The query looks at stored marks, then the text's marks, then the configured default.
 */
import type { EditorState } from 'prosemirror-state';
import { TextSelection } from 'prosemirror-state';
import { selectedRect } from 'prosemirror-tables';
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { markAttrInSet } from '../../base/document/findMarks';
import { findAncestorPos } from '../../base/document/findNodes';
import { HostNotifier } from '../../base/host/hostNotifier';
import { builtInFontNames, isFontAvailable } from '../../base/looks/fonts';
import { editorStore } from '../../base/store/editorStore';
import { headInfosOf } from '../../base/tables/headInfos';
import { addMarkToSelection, removeMarkFromSelection } from './applyMark';

/** Makes a font of the host's usable in the page: loads its file, or asks the host where that is. */
function provideFont(fontGuid: string): void {
  if (isFontAvailable(fontGuid)) return;
  const { recentlyUsed, used } = editorStore.getState().client.fonts;
  const font = [...recentlyUsed, ...used].find(known => known.fontGuid === fontGuid);
  if (!font) {
    // Nothing is loaded in this call when the font is unknown; the host is only asked about it.
    HostNotifier.send('getFontsInfo', { fonts: [{ fontGuid }] });
    return;
  }
  // Decoding first keeps an address that is already encoded from being encoded twice: "a%20b"
  // becomes "a b" and then "a%20b" again. A failed load is logged and leaves the mark as it is.
  new FontFace(font.fontGuid, `url("${encodeURI(decodeURI(font.fontUrl))}")`).load().then(
    face => document.fonts.add(face),
    error => getLogger('fontname').error('font not loaded', error),
  );
}

/** On a phone, a selected column of a smart table takes the font in its title. */
function titleFontTransaction(state: EditorState, fontname: string) {
  const { selection } = state;
  if (!platform.getIsMobile() || selection instanceof TextSelection) return;
  const $table = findAncestorPos(selection.$anchor, node => node.type.name === 'smarttable');
  if (!$table?.nodeAfter) return;
  // With several columns selected, only the leftmost one's title changes. The attribute is
  // replaced as a whole, with the other columns' entries carried over.
  const column = selectedRect(state).left;
  return state.tr.setNodeAttribute(
    $table.pos,
    'headInfos',
    headInfosOf($table.nodeAfter).map((info, index) =>
      index === column ? { ...info, style: { ...info.style, fontFamily: `'${fontname}'` } } : info,
    ),
  );
}

/**
 * In a list of families, one built-in name is enough. Such a value goes into the mark unchanged.
 */
const isBuiltIn = (fontname: string) =>
  fontname.split(',').some(part => builtInFontNames.includes(part.replace(/"/g, '').trim()));

export const fontNameCommand: CommandModule<string> = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    const type = state.schema.marks.fontname;
    if (!value || value === 'app') {
      dispatch(removeMarkFromSelection(state, type));
      return true;
    }
    const titleFont = titleFontTransaction(state, value);
    // The title takes the font instead of the cells: no mark is added in this case.
    if (titleFont) {
      dispatch(titleFont);
      return true;
    }
    let fontname: string = value;
    if (!isBuiltIn(value)) {
      const isSystem = value === 'default' || value === 'system';
      if (!isSystem && value !== 'system-ui') provideFont(value);
      // "default" and "system" become the CSS keyword, which must stand without quotes; the name
      // of a font is quoted.
      fontname = isSystem ? 'system-ui' : `'${value}'`;
    }
    dispatch(addMarkToSelection(state, type.create({ fontname })));
    return true;
  },
  queryCommandValue({ view }) {
    const { selection, storedMarks, schema, doc } = view.state;
    const type = schema.marks.fontname;
    const { $from, empty } = selection;
    const stored = empty ? markAttrInSet(storedMarks ?? [], type, 'fontname') : undefined;
    // For a range, the text behind its start is asked, since $from.marks() would prefer the text
    // in front, which isn't selected. An empty mark set still counts as an answer; only where no
    // node follows does $from.marks() step in.
    const marks = (!empty && doc.resolve($from.pos).nodeAfter?.marks) || $from.marks();
    return (
      stored || markAttrInSet(marks, type, 'fontname') || editorConfig.getConfig()?.defaults.fontname || ''
    );
  },
};
