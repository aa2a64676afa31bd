import { withoutNulls } from '../../../common/data/withoutNulls';
import { getLogger } from '../../../common/log/loggers';
import { parseJson } from '../../../common/text/parseJson';
import type { CommandTable } from '../../base/EditorDelegator';
import { noteLives } from '../../base/noteLives';
import { pageObject } from '../../base/pageObject';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { generateBlockVqml } from '../../base/tree/treeStorage';
import { DeleteNode, EditFinished, EditNodeMark } from '../constants';
import { toDataUrl } from '../picture/drawOutline';
import { changeTheme, selectNodesEnd, updateAIConfig, updateUser } from '../store/actions';
import { appStore } from '../store/appStore';
import { treeWithWrittenText } from '../store/writtenText';
import { themeFor } from '../themeFor';
import { copy, cut, paste } from './clipboard';
import { editFinished, editNodeMark, editNodeType } from './formatting';
import { insertAnswer } from './insertAnswer';
import { receivePopupInfo } from './receivePopupInfo';
import { destroyHighlightBar, find } from './search';
import {
  deleteNode,
  deleteNodeIcon,
  indentNode,
  outdentNode,
  redo,
  switchMode,
  toggleIconSelector,
  undo,
} from './structure';

const { dispatch, getState } = appStore;

/** The host hears of the picture by a notification: drawing it takes its time. */
function exportImage(): boolean {
  const answer = (info: { success: boolean; result: string }) =>
    pageObject()?.notifyDelegator?.notify('exportImageFinish', info);
  const picture = toDataUrl({ isWhole: true });
  (getState().life?.inTime(picture) ?? picture).then(
    result => answer({ success: Boolean(result), result }),
    error => {
      getLogger().error('load image failed', error);
      answer({ success: false, result: '' });
    },
  );
  return true;
}

/** A setting that the host sends as a record, or as its JSON text. */
const setting =
  (action: typeof updateAIConfig | typeof updateUser) =>
  (_name: string, value: unknown): boolean => {
    const record = value && withoutNulls(typeof value === 'string' ? parseJson(value) : value);
    if (record) dispatch(action(record as Record<string, unknown>));
    return Boolean(record);
  };

/** What the host can have done, by the names that it sends; the mind map knows the same ones. */
const execs = {
  [DeleteNode]: deleteNode,
  decreaseindent: outdentNode,
  increaseindent: indentNode,
  undo,
  redo,
  switchtheme(_name, value: string) {
    dispatch(changeTheme(value === 'dark' ? themeFor(getState().platform, true) : value));
    return true;
  },
  switchmode: switchMode,
  changereadonlystatus(_name, isReadonly: unknown) {
    noteLives.current.access.setByHost(!isReadonly);
    return true;
  },
  paste,
  cut,
  cancelediting() {
    dispatch(selectNodesEnd());
    return true;
  },
  find,
  destroyhighlightbar: destroyHighlightBar,
  [EditNodeMark]: editNodeMark,
  deletenodeicon: deleteNodeIcon,
  opennodeiconselector: toggleIconSelector,
  [EditFinished]: editFinished,
  editnodeblock: editNodeType,
  batchUpdateNodes: insertAnswer,
  aiClientEnable: setting(updateAIConfig),
  aiclientenable: setting(updateAIConfig),
  updateUserInfo: setting(updateUser),
  receivepopupinfo: receivePopupInfo,
  exportimage: exportImage,
} satisfies CommandTable['execs'];

export type OutlineCommandName = keyof typeof execs;

/** What only the outline and the map need to draw the tree stays out of the note. */
const treeForNote = (): MindMapRoot =>
  JSON.parse(
    JSON.stringify(treeWithWrittenText(getState()), (key, value) =>
      ['size', 'wrappedText', 'isFolded'].includes(key) ? undefined : value,
    ),
  );

const queryValue: CommandTable['queryValue'] = {
  /** The tree as a block of another note keeps it, with its last picture. */
  mindmapmodule: () => ({ vqml: generateBlockVqml(treeForNote()), base64: getState().imgBase64 }),
  copy,
};

export const outlineCommands: CommandTable = { execs, queryValue };
