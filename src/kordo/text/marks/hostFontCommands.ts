/*
 * Takes in the font lists that the host sends. Each list is split by `disabledState`: disabled
 * fonts are removed from text marks and from the `headInfos` of smart tables, the others go to the
 * store and are then loaded. The two commands share this path and differ in the store action they
 * use and in what they return.
 */
import type { EditorState, Transaction } from 'prosemirror-state';
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { loadFonts } from '../../base/looks/fonts';
import { type HostFont, setRecentlyUsedFonts, setUsedFonts } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

/**
 * Marks may hold a name in single quotes, so `'gone'` is looked up as `gone`. Commas and double
 * quotes stay, which makes a list of families count as one name.
 */
const bareName = (fontname: unknown) => String(fontname ?? '').replaceAll("'", '');

/** Takes fonts out of the note that may no longer be shown. */
function removeFonts({ tr, doc, schema }: EditorState, fonts: readonly HostFont[]): Transaction {
  const disabled = new Set(fonts.map(({ fontGuid }) => fontGuid));
  // Neither removing marks nor setting an attribute moves a position, so those of the old `doc`
  // hold in `tr` for the whole walk.
  doc.descendants((node, pos) => {
    if (
      node.isText &&
      node.marks.some(({ attrs }) => attrs.fontname && disabled.has(bareName(attrs.fontname)))
    ) {
      tr.removeMark(pos, pos + node.nodeSize, schema.marks.fontname);
    }
    const { headInfos } = node.attrs;
    if (node.type.name !== 'smarttable' || !Array.isArray(headInfos)) return;
    const cleaned = headInfos.map(info =>
      disabled.has(bareName(info?.style?.fontFamily))
        ? { ...info, style: { ...info.style, fontFamily: '' } }
        : info,
    );
    // Entries without a disabled font keep their identity, so an unaffected table adds no step and
    // `docChanged` can stay false.
    if (cleaned.some((info, index) => info !== headInfos[index]))
      tr.setNodeAttribute(pos, 'headInfos', cleaned);
  });
  return tr;
}

function takeFonts(
  value: { fonts?: HostFont[] } | undefined,
  state: EditorState,
  dispatch: (tr: Transaction) => void,
  store: (fonts: HostFont[]) => void,
): void {
  const fonts = value?.fonts ?? [];
  const usable = fonts.filter(({ disabledState }) => !disabledState);
  const disabled = fonts.filter(({ disabledState }) => disabledState);
  if (disabled.length) {
    const tr = removeFonts(state, disabled);
    // Undo would bring back a font that may not be shown.
    if (tr.docChanged) dispatch(tr.setMeta('addToHistory', false));
  }
  store(usable);
  // The note and the store are already up to date here, so an exception from loading is logged and
  // the command goes on.
  try {
    loadFonts(usable);
  } catch (error) {
    getLogger('fonts').error('setFontsInfo error', error);
  }
}

export const setFontsInfoCommand: CommandModule<{ fonts?: HostFont[] }> = {
  execCommand({ value, state, dispatch }) {
    if (dispatch) takeFonts(value, state, dispatch, fonts => dispatchToStore(setUsedFonts(fonts)));
    return true;
  },
};

/** Answers nothing, which the host reads as false. */
export const setRecentlyUsedFontsCommand: CommandModule<{ fonts?: HostFont[] }> = {
  execCommand({ value, state, dispatch }) {
    if (dispatch) takeFonts(value, state, dispatch, fonts => dispatchToStore(setRecentlyUsedFonts(fonts)));
  },
};
