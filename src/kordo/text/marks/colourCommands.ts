/*
 * Sets and reports the text colour and the highlight, as marks on the selected text or for what is
 * typed next at a caret. Both commands first settle on a colour, then either add the mark or take
 * it off, and dispatch a single transaction. A colour that was added is remembered in local
 * storage and, where the top menu is enabled, in the store. Called without a dispatch, they report
 * that they can run and change nothing.
 */
import type { EditorState } from 'prosemirror-state';
import { localStore } from '../../../common/storage/localStore';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { commonMarkAttr, markAttrInSet } from '../../base/document/findMarks';
import { colorToHex, colorToRgbString } from '../../base/looks/colourConversion';
import { updateTopMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { addMarkToSelection, removeMarkFromSelection } from './applyMark';
import { marksInEffect } from './marksInEffect';

const lastForeColour = 'BrimLeaf_LastUseForeColor';
const lastHighlight = 'BrimLeaf_LastUseHighlight';

/** Whether the selection has exactly this colour already: choosing it again takes it off. */
function isApplied(state: EditorState, mark: string, attr: string, colour: unknown): boolean {
  const type = state.schema.marks[mark];
  const { empty, ranges } = state.selection;
  // Over a range the stored value is compared as it is, so the same colour in another notation
  // counts as a different one.
  if (!empty) return commonMarkAttr(ranges, type, attr) === colour;
  // At a caret the colour is turned into hex first, and no colour counts as black: choosing
  // "#000000" in unmarked text adds no mark.
  return (colorToHex(markAttrInSet(marksInEffect(state), type, attr) ?? '') || '#000000') === colour;
}

/**
 * Called only after a mark was added, so taking a colour off leaves the last one used in place.
 */
function remember(key: string, colour: string, menuField: 'fontColor' | 'highlightColor'): void {
  if (editorConfig.getConfig()?.topMenuEnabled) dispatchToStore(updateTopMenu({ [menuField]: colour }));
  localStore.setItem(key, colour);
}

export const foreColourCommand: CommandModule<string | { color?: string; info?: { category?: string } }> = {
  execCommand({ value, state, dispatch, view }) {
    if (!dispatch) return true;
    const type = state.schema.marks.forecolor;
    const colour: string = (typeof value === 'object' ? value?.color : value) ?? '';
    if (
      typeof value === 'object' &&
      value?.info?.category === 'systemPalette' &&
      document.getSelection()?.anchorNode
    ) {
      view.dom.blur();
    }
    // An empty colour takes the mark off.
    const applies = colour !== '' && !isApplied(state, 'forecolor', 'color', value);
    const tr = applies
      ? addMarkToSelection(state, type.create({ color: colour }))
      : removeMarkFromSelection(state, type);
    dispatch(addAnalyticsMeta(tr, 'note-format', 'font-color', colour));
    if (applies) remember(lastForeColour, colour, 'fontColor');
    return true;
  },
  queryCommandValue({ state }) {
    const type = state.schema.marks.forecolor;
    const { empty, ranges } = state.selection;
    const colour = empty
      ? markAttrInSet(marksInEffect(state), type, 'color')
      : commonMarkAttr(ranges, type, 'color');
    // Without a colour of its own, the text is reported with the configured default.
    return colorToRgbString(colour || editorConfig.getConfig()?.defaults.forecolor);
  },
};

export const highlightCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    const type = state.schema.marks.highlight;
    // Without a value the last highlight used comes back, and before there is one, the fixed
    // default. "transparent" stands for taking the highlight off, and as that adds no mark it is
    // never remembered here.
    const colour = String(value || localStore.getItem(lastHighlight) || '#FFF199');
    const applies = colour !== 'transparent' && !isApplied(state, 'highlight', 'bgColor', colour);
    dispatch(
      applies
        ? addMarkToSelection(state, type.create({ bgColor: colour }))
        : removeMarkFromSelection(state, type),
    );
    if (applies) remember(lastHighlight, colour, 'highlightColor');
    return true;
  },
  queryCommandValue({ state: { schema, selection } }) {
    const type = schema.marks.highlight;
    const colour = selection.empty
      ? markAttrInSet(selection.$from.marks(), type, 'bgColor')
      : commonMarkAttr(selection.ranges, type, 'bgColor');
    // Unlike the text colour, a highlight has no default to fall back on: false says there is
    // none.
    return colour ? colorToRgbString(colour) : false;
  },
};
