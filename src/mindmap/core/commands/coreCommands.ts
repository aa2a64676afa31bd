/*
 * Holds the commands that the host can call by name, in `execs`, and the questions that it can
 * ask, in `queryValue`. A handler gets the core and an untyped value, makes that value usable
 * itself, and mostly passes the work on to a part of the layout. What it returns is the answer to
 * the host, often just true for a command that was taken. Work that must wait for the last word of
 * a text goes through `changes.afterLastWord`.
 */
import { PopupCacheStatus, PopupData } from '../../base/guide/guideData';
import { showGuide } from '../../base/guide/showGuide';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { generateBlockVqml } from '../../base/tree/treeStorage';
import { drawWriting, toPng } from '../picture/toDataUrl';
import { type CoreCommand, layoutOf, readRecord, readText, readValue } from './CoreCommand';
import { copy, cut, paste, queryCopy } from './clipboard';
import { editNodeBlock, editNodeMark } from './formatting';
import {
  addChildNode,
  addParentNode,
  addSiblingNode,
  deleteCurrentNode,
  deleteNode,
  editNode,
  navigateTo,
  onSelected,
  toggleChildren,
} from './structure';

const find: CoreCommand = (core, value) => {
  // Anything but a list searches for no words at all; the items of a list become strings, so 12 is
  // sought as "12".
  const words = readValue(value);
  layoutOf(core).search.find(Array.isArray(words) ? words.map(String) : []);
};

/** The host hears of the picture by a notification: drawing it takes its time. */
const exportImage: CoreCommand = core => {
  const layout = layoutOf(core);
  // Success and failure share one notification name, so the host has to look at `success` to tell
  // them apart.
  const answer = (info: { success: boolean; result: string }) => core.notifyHost('exportImageFinish', info);
  // Both callbacks go to a single `then`: an error thrown while the success is reported doesn't
  // run the second one, so the host never gets two answers for one picture.
  layout.life.inTime(toPng(layout)).then(
    result => answer({ success: true, result }),
    error => {
      console.error('load image failed', error);
      answer({ success: false, result: '' });
    },
  );
  return true;
};

const changeAIConfig: CoreCommand = (core, value) => {
  // Merges at the top level only: { a: 1, b: 2 } given { b: 3 } becomes { a: 1, b: 3 }, while a
  // nested object is replaced whole. A value that gives no record changes nothing, as spreading
  // undefined adds no field.
  core.configs.aiConfig = { ...core.configs.aiConfig, ...readRecord(value) };
  return true;
};

/**
 * Unlike `deleteNode`, this doesn't look for an open text: it needs one selected node and goes
 * straight to the node deletion.
 */
const cutNode = onSelected(layout => layout.changes.handleNodeDelete());
const deleteNodeIcon = onSelected(layout => layout.changes.handleNodeIconDelete());
const deleteNodeRemark = onSelected((layout, { data }) => layout.changes.handleNodeRemarkDelete(data.id));

const editNodeRemark = onSelected((layout, node) =>
  layout.changes.afterLastWord(() => {
    // The node's own text is closed before the remark opens, so the two aren't edited at once.
    // `node` is the one that was selected when the command came.
    layout.handler.handleNodeEditEnd();
    layout.template.openRemarkEditor(node);
  }),
);

const cancelEditing: CoreCommand = core => {
  // `editingNode` is read before the editing ends, so the answer can still say whether there was
  // any. The text box is left in either case.
  const { editingNode, handler, template } = layoutOf(core);
  if (editingNode) handler.handleNodeEditEnd();
  template.textBox.leave();
  return Boolean(editingNode);
};

/**
 * Answers true whatever `run` returns; an error thrown in it still reaches the caller.
 */
const always =
  (run: (...args: Parameters<CoreCommand>) => void): CoreCommand =>
  (...args) => {
    run(...args);
    return true;
  };

/** What the host can have done, by the names that it sends. */
export const execs = {
  addchildnode: addChildNode,
  addsiblingnode: addSiblingNode,
  addparentnode: addParentNode,
  cutnode: cutNode,
  changereadonlystatus: always((core, readonly) => layoutOf(core).changeReadonlyStatus(Boolean(readonly))),
  deletenode: deleteNode,
  deletecurrentnode: deleteCurrentNode,
  editnode: editNode,
  undo: always(core => layoutOf(core).handler.handleUndo()),
  redo: always(core => layoutOf(core).handler.handleRedo()),
  switchtheme: always((core, value) => core.switchTheme(String(value !== 'light'))),
  switchmode: always((core, mode) => {
    const layout = layoutOf(core);
    // The writing is finished under the old mode, and only then does the mode change.
    layout.changes.afterLastWord(() => {
      layout.finishWriting();
      layout.changeMode(readText(mode));
    });
  }),
  togglechildren: toggleChildren,
  navigateto: navigateTo,
  copy,
  cut,
  paste,
  find,
  destroyhighlightbar: always(core => layoutOf(core).search.end()),
  deletenodeicon: deleteNodeIcon,
  deletenoderemark: deleteNodeRemark,
  editnodemark: editNodeMark,
  editnodeblock: editNodeBlock,
  editnoderemark: editNodeRemark,
  opennodeiconselector: always((core, isOpen) =>
    layoutOf(core).template.toggleNodeIconSelector(String(isOpen) === 'true'),
  ),
  receivepopupinfo: (core, value) =>
    showGuide({
      value: value && typeof value !== 'string' ? JSON.stringify(value) : readText(value),
      tips: PopupData.mindmapData,
      initial: PopupCacheStatus.mindmapCache,
      platform: core.configs.platform,
      dispatch: (event, info) => core.dispatch(event, info),
      // Looked up only when asked for, and undefined while no such element is in the page.
      targetOf: id => document.getElementById(`mindmap__zentova-toolbar-${id}`)?.parentElement,
    }),
  aiClientEnable: changeAIConfig,
  aiclientenable: changeAIConfig,
  aiconfig: changeAIConfig,
  updateUserInfo: always((core, value) => {
    core.configs.user = { ...core.configs.user, ...readRecord(value) };
  }),
  cancelediting: cancelEditing,
  exportimage: exportImage,
} satisfies Record<string, CoreCommand>;

/** The tree as a block of another note keeps it, with its picture. */
interface MindmapModuleValue {
  vqml: string;
  base64: string;
}

/** A text that is being written is in it and stays open, or the next letters would replace it. */
const mindmapModule: CoreCommand = core => {
  // Has to come first: the tree and the picture are both read after it, so they agree on the open
  // text.
  drawWriting(layoutOf(core));
  const vqml = generateBlockVqml(core.getData() as MindMapRoot);
  return JSON.stringify({ vqml, base64: core.getContentDataUrl() } satisfies MindmapModuleValue);
};

/**
 * Kept apart from `execs` because a name can stand in both: `copy` there is a command, here a
 * question.
 */
export const queryValue: { readonly [name: string]: CoreCommand } = {
  mindmapmodule: mindmapModule,
  copy: queryCopy,
};
