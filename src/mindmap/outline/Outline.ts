import { createElement } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { deepEqual } from '../../common/data/deepEqual';
import { NoteLife } from '../../common/note/NoteLife';
import { parseJson } from '../../common/text/parseJson';
import { endAIWork } from '../base/ai/aiWork';
import { addressAsksForAI, getAIServiceStatus } from '../base/ai/getAIServiceStatus';
import type { CarryOver, CommandTable, EditorDelegator } from '../base/EditorDelegator';
import { type EventHandler, EventManager } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteLives } from '../base/noteLives';
import { PLATFORM, ROOT_ID } from '../base/pageConstants';
import { isDesktopClient, isMobile } from '../base/platform';
import { catchUpSelection } from '../base/richText/typing/catchUpSelection';
import { hasFormerTexts } from '../base/richText/typing/formerTexts';
import { placeInHeir, placeOf } from '../base/richText/writingPlace';
import { checkTree } from '../base/tree/checkTree';
import { showWayTo } from '../base/tree/showWayTo';
import type { BaseUrl, MindMapRoot, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { pathTo, shownOrAbove, walkTree } from '../base/tree/walkTree';
import { unsavedChanges } from '../base/unsavedChanges';
import { pageEdition } from './chrome/pageEdition';
import { copy } from './commands/clipboard';
import { outlineCommands } from './commands/outlineCommands';
import { removeMarks } from './commands/search';
import { RIGHT_CLICK_TYPE } from './constants';
import type { Edition } from './Edition';
import { handleSelectAll } from './editing/itemKeys';
import { linkOf, removeNode, undoTree } from './editing/nodeChanges';
import { i18n } from './i18n';
import { elementOfNode, nodeElementOf, treeContainer } from './nodeElements';
import { keepPicture } from './picture/keepPicture';
import { endSnapshot, isSnapshotShown, startSnapshot } from './picture/snapshot';
import { reportChanges } from './reportChanges';
import * as actions from './store/actions';
import { appStore, openEditor } from './store/appStore';
import { formerSteps, withTree } from './store/history';
import type { OutlineAction } from './store/OutlineAction';
import { hasSelection } from './store/OutlineState';
import { reportStatus, track, trackInNote } from './store/report';
import { canRedo } from './store/selectors';
import { treeWithWrittenText, writtenText } from './store/writtenText';
import { themeFor } from './themeFor';
import { findNodeById, hasFoldedChildren } from './tree/findNodeById';
import { App } from './views/App';

const { getState } = appStore;
const toRecord = <Value>(value: Value | string): Value =>
  typeof value === 'string' ? parseJson(value) : value;

/** The host's next call, in the same turn, finds the page and its editor as this one has left them. */
const dispatch = (action: OutlineAction) => flushSync(() => appStore.dispatch(action));

/** Trees of earlier clients don't say which nodes are folded. */
function readTree(given: MindMapRoot = { id: ROOT_ID, name: '' }): MindMapRoot {
  const tree = checkTree(given);
  for (const node of walkTree(tree)) node.isFolded ??= hasFoldedChildren(node);
  return tree;
}

/**
 * The newer tree without the rows that have passed this one, or one that it hangs below; nothing if none has. Drawn
 * first, it has those drawn anew. Else it is this row that moves, and a text that moves loses the word that is being
 * composed.
 */
function withoutPassing(id: string, before: MindMapRoot, after: MindMapRoot): MindMapRoot | undefined {
  const [was, is] = [before, after].map(tree => pathTo(tree, id));
  let isPassed = false;
  const tree = is.slice(0, -1).reduceRight((below, parent, i) => {
    const [former, present] = [was[i], parent].map(node => node.children?.map(child => child.id) ?? []);
    const behind = new Set(former.slice(former.indexOf(below.id) + 1));
    const passing = new Set(present.slice(0, present.indexOf(below.id)).filter(other => behind.has(other)));
    isPassed ||= passing.size > 0;
    const children = parent.children?.filter(child => !passing.has(child.id));
    return { ...parent, children: children?.map(child => (child.id === below.id ? below : child)) };
  }, is.at(-1)!);
  return isPassed ? tree : undefined;
}

/** The row that is being written, if it is in sight. */
function writtenRow(): Element | null | undefined {
  const row = elementOfNode(getState().editNodeId)?.firstElementChild;
  const { top = -1, bottom = 0 } = row?.getBoundingClientRect() ?? {};
  if (top >= 0 && bottom <= window.innerHeight) return row;
}

/** Of a scrolled outline that row, or the one in the middle of the window. */
function rowInSight(): Element | null | undefined {
  if (window.scrollY === 0) return;
  const middle = document.elementFromPoint(window.innerWidth / 2, window.innerHeight / 2);
  return writtenRow() ?? nodeElementOf(middle)?.firstElementChild;
}

/**
 * The row stays where it is, whatever comes above it. Answers how much too low it stands where the outline has become
 * too short for that: a later change makes up for it.
 */
function keepInPlace(row: Element | null | undefined, change: () => void, tooLow = 0): number {
  const id = row?.parentElement?.id ?? '';
  const before = row?.getBoundingClientRect().top ?? 0;
  change();
  const distance = () =>
    (elementOfNode(id)?.firstElementChild?.getBoundingClientRect().top ?? before) - before + tooLow;
  if (distance() !== 0) window.scrollBy(0, distance());
  return distance();
}

type ViewOptions = Partial<Pick<MindMapConfigs, 'readonly' | 'theme' | 'platform' | 'margin' | 'module'>>;

/** Shows the tree as a list of nested texts, and edits it there. */
export class Outline implements EditorDelegator {
  readonly eventManager = new EventManager();
  readonly commands: CommandTable = outlineCommands;
  protected readonly edition: Edition = pageEdition;
  private readonly life = new NoteLife();
  private root?: Root;
  private waiting?: () => void;
  /** Of the rows in sight, while the host's snapshot shows the outline shorter than it is. */
  private tooLow = 0;

  constructor({ data, ...configs }: Partial<MindMapConfigs>) {
    this.init(readTree(data), configs);
  }

  async init(data: MindMapRoot, { callback, ...configs }: Partial<MindMapConfigs>): Promise<void> {
    const { life } = this;
    const { locale = 'zh-CN', theme = 'light', platform = '', margin } = configs;
    const isZentova = platform === PLATFORM.ZENTOVA;
    const helpMeWriteEnabled = isZentova
      ? addressAsksForAI()
      : isDesktopClient(platform) && Boolean(configs.aiConfig?.helpMeWriteEnabled);
    await life.inTime(i18n.setLocale(locale));
    if (life.isOver) return;
    const { access } = noteLives.current;
    // There is one store: an outline that nobody has cleaned up gives way.
    getState().life?.close();
    life.onEnd(() => this.leave());
    dispatch(actions.initialCommands({ commands: this.commands }));
    dispatch(
      actions.initialData({
        ...configs,
        data,
        life,
        aiConfig: { clientEnabled: false, ...configs.aiConfig, helpMeWriteEnabled },
        eventManager: this.eventManager,
        isStandalone: this.edition.isStandalone,
        platform,
        readonly: !access.isEditable,
        theme: theme === 'dark' ? themeFor(platform, true) : theme,
        margin: margin?.note ?? { top: 0 },
        editNodeId: data.initCreated ? data.id : '',
      }),
    );
    life.onEnd(access.onChange(life.guard(() => dispatch(actions.changeReadonlyStatus(!access.canWrite)))));
    callback?.();
    if (!life.isOver) this.render();
    if (isZentova && !helpMeWriteEnabled && !life.isOver) this.askForAI();
    // The host may have answered the first events with another note.
    if (life.isOver) return;
    if (isMobile(platform)) window.scrollTo(0, 0);
    else this.dispatch('mindMappingAnalytics', { action: 'show_outline', label: '' });
  }

  /** The rows don't wait for the answer: the tool joins the others when it comes. */
  private async askForAI(): Promise<void> {
    const { showAI } = await this.life.inTime(getAIServiceStatus());
    if (showAI === '1') dispatch(actions.updateAIConfig({ helpMeWriteEnabled: true }));
  }

  /** Shows the outline in the page's container; with a tree or settings, in place of those it has. */
  render(data?: MindMapRoot, eventManager?: EventManager, props: ViewOptions = {}): void {
    const { life } = this;
    const host = treeContainer();
    if (!host || getState().life !== life) return;
    if (data) {
      const { margin, ...others } = props;
      const given = {
        ...others,
        ...(eventManager && { eventManager }),
        ...(margin && { margin: margin.note }),
      };
      dispatch(actions.initialData({ ...given, data: readTree(data) }));
    }
    if (this.root) return;
    const root = createRoot(host);
    this.root = root;
    flushSync(() => root.render(createElement(App, { edition: this.edition })));
    life.listen(window, 'click', removeMarks);
    reportChanges(life);
    keepPicture(life);
    this.reportOpening();
  }

  /** A new document opens with its central topic being written: the host shows the tools for it. */
  private reportOpening(): void {
    const { editNodeId, eventManager } = getState();
    const tell = this.life.guard((event: string, ...info: unknown[]) =>
      eventManager?.dispatch(event, ...info),
    );
    tell('mounted');
    tell('triggerPopupNotify');
    if (!editNodeId || this.life.isOver) return;
    reportStatus(editNodeId);
    tell('nodeClicked', { id: editNodeId });
  }

  subscribe(event: string, handler: EventHandler): () => void {
    return this.eventManager.subscribe(event, handler);
  }
  dispatch(event: string, info?: unknown): void {
    this.eventManager.dispatch(event, info);
  }

  execCommand(name: string, ...values: unknown[]): boolean {
    if (!Object.hasOwn(this.commands.execs, name)) return false;
    flushSync(() => this.commands.execs[name](name, ...(values as never[])));
    return true;
  }
  queryCommandValue(name: string): unknown {
    return Object.hasOwn(this.commands.queryValue, name) && this.commands.queryValue[name](name);
  }

  /** With the text that is being written. */
  getData(): MindMapRoot {
    this.waiting?.();
    const state = getState();
    if (writtenText(state)) unsavedChanges.note(state.editNodeId, 'name', 'html');
    return treeWithWrittenText(state);
  }
  getRootNodeTitle(): string {
    return this.getData().name ?? '';
  }
  update(data: MindMapRoot, carryOver?: CarryOver): void {
    removeMarks();
    keepInPlace(writtenRow() ?? rowInSight(), () => this.replaceTree(readTree(data), carryOver));
  }

  private replaceTree(tree: MindMapRoot, carryOver?: CarryOver): void {
    const state = getState();
    const current = treeWithWrittenText(state);
    // What has just been written is a step, too.
    const stepped = state.text ? withTree(state, current) : state;
    const steps = carryOver && !tree.initCreated && formerSteps(stepped, carryOver);
    const { closedTexts } = state;
    // Who was writing in one map doesn't mean another, though its root has the same id.
    const isOther = !carryOver && tree.name !== state.data.name;
    const { editNodeId, text } = isOther ? { editNodeId: '' } : state;
    showWayTo(tree, editNodeId);
    const written = findNodeById(editNodeId, tree);
    const former = findNodeById(editNodeId, current);
    // A row that moves to another parent is drawn anew, and its editor with it.
    const wayTo = (root: MindMapRoot) => pathTo(root, editNodeId).map(({ id }) => id);
    const isInPlace = written && deepEqual(wayTo(tree), wayTo(state.data));
    if (text && isInPlace && written.html === former?.html && written.name === former?.name) {
      // Nothing of it is news: an input method goes on with its word.
      const stored = text.editor.serializing().html;
      const writing = { editNodeId, text: { ...text, stored, isWritten: false } };
      const first = withoutPassing(editNodeId, state.data, tree);
      if (first) dispatch(actions.initialData({ data: first, ...writing }));
      dispatch(actions.initialData({ data: tree, ...steps, ...writing }));
      if (first) elementOfNode(editNodeId)?.firstElementChild?.scrollIntoView({ block: 'nearest' });
      return;
    }
    // Who is writing goes on where they were, or above it if their node has gone.
    const next = written ?? findNodeById(shownOrAbove(editNodeId, state.data, tree), tree);
    const place = placeOf(text?.editor);
    const nextPlace = written ? place : next && place && placeInHeir(next, place);
    const writing = {
      editNodeId: next?.id ?? '',
      closedTexts: closedTexts + 1,
      ...(text && { editFocus: nextPlace ?? ('end' as const) }),
      // Nor does who was writing there when it was locked go on in the other one.
      ...(isOther && { interrupted: undefined }),
    };
    const selectedGroup = new Set([...state.selectedGroup].filter(id => findNodeById(id, tree)));
    dispatch(actions.initialData({ data: tree, ...steps, text: undefined, selectedGroup, ...writing }));
  }

  canUndo(): boolean {
    const { past, text } = getState();
    return past.length > 0 || hasFormerTexts(text?.editor) || writtenText(getState()) !== undefined;
  }
  canRedo(): boolean {
    return canRedo(getState());
  }
  undo(): void {
    this.waiting?.();
    undoTree();
  }
  redo(): void {
    this.waiting?.();
    dispatch(actions.redo());
  }

  changeMargin({ note }: { note?: { top: number } } = { note: { top: 0 } }): void {
    if (note) dispatch(actions.changeMargin(note));
  }

  nodeIncludeLink(): boolean {
    return Boolean(linkOf(getState().editNodeId));
  }
  getNodeLink(id?: string): string | null {
    const link = linkOf(getState().editNodeId || id || '');
    return link ? JSON.stringify(link) : null;
  }
  createLinkByMenu(): void {
    const { editNodeId } = getState();
    if (editNodeId) this.dispatch('editRelatedUrl', editNodeId);
  }

  handleNodeLinkChange(id = '', given: RelatedUrl | string): void {
    const link: RelatedUrl = toRecord(given);
    const current = linkOf(id);
    if (isMobile(getState().platform)) {
      track(current?.type === 'note' ? 'click_edit_note_link' : 'click_edit_external_link', 'mode_outline');
      // The dialog that the link comes from gives the focus back first.
      this.changeSoon(() => dispatch(actions.editLink({ nodeId: getState().editNodeId || id, link })));
    } else {
      track('insert_link', this.getNodeLink(id) ? 'success_edit' : 'success_add');
      dispatch(actions.editLink({ nodeId: id || getState().editNodeId, link }));
    }
    trackInNote('tab_with_linknotes');
  }

  /** A turn later, or earlier for whatever needs the note as it will be: a save, a step back, its end. */
  private changeSoon(change: () => void): void {
    this.waiting?.();
    const run = () => {
      if (this.waiting !== run) return;
      this.waiting = undefined;
      untie();
      change();
    };
    this.waiting = run;
    const untie = noteLives.current.edits.open({ write: run, close: run });
    this.life.setTimeout(run);
  }

  unlink(id?: string): void {
    this.waiting?.();
    const target = id || getState().editNodeId;
    if (!target) return;
    const isNote = linkOf(target)?.type === 'note';
    track(isNote ? 'click_delete_note_link' : 'click_delete_external_link', 'mode_outline');
    dispatch(actions.deleteLink(target));
  }

  handleNodeImageChange(id = '', image: RelatedImage | string): void {
    dispatch(actions.editImage({ nodeId: id || getState().editNodeId, image: toRecord(image) }));
  }
  handleNodeImageDelete(id = ''): void {
    dispatch(actions.deleteImage(id));
  }
  setResourceBaseUrlList(given: BaseUrl[] | string): void {
    const list: BaseUrl[] = toRecord(given) ?? [];
    const known = getState().resourcesBaseUrlList.filter(
      ({ hash }) => !list.some(entry => entry.hash === hash),
    );
    dispatch(actions.updateResourcesWithBase([...known, ...list]));
  }

  getRightClickState(): string {
    const { editNodeId, data } = getState();
    if (hasSelection(getState()))
      return JSON.stringify({ type: RIGHT_CLICK_TYPE.MULTIPLE_NODES, status: 'normal' });
    if (!editNodeId) return JSON.stringify({ type: RIGHT_CLICK_TYPE.OTHER, status: 'normal' });
    const type = editNodeId === data.id ? RIGHT_CLICK_TYPE.ROOT_NODE : RIGHT_CLICK_TYPE.CHILD_NODE;
    return JSON.stringify({ type, status: 'edit' });
  }

  deleteNode(): void {
    if (hasSelection(getState())) dispatch(actions.batchRemoveNodes());
    else flushSync(() => removeNode(getState().editNodeId));
  }

  selectAllNodeContent(): void {
    const editor = openEditor();
    if (!editor) return;
    catchUpSelection(editor);
    handleSelectAll(editor);
  }

  handleCopy(): unknown {
    return copy();
  }
  handleCut(): void {
    if (document.queryCommandEnabled('cut')) document.execCommand('cut');
  }

  switchTheme(isDark: string): void {
    dispatch(actions.changeTheme(themeFor(getState().platform, isDark !== 'false')));
  }

  exportImage(): string {
    return getState().imgBase64;
  }

  snapshotStart({ title = '' }: { title?: string } = {}): void {
    try {
      this.tooLow = keepInPlace(rowInSight(), () => startSnapshot(title), this.tooLow);
    } catch (error) {
      this.dispatch('snapshotReady', false);
      throw new Error(`[SNAPSHOT_START FAILED]: ${error}`);
    }
    this.life.setTimeout(() => this.dispatch('snapshotReady', true));
  }

  snapshotFinish(): void {
    try {
      keepInPlace(rowInSight(), endSnapshot, this.tooLow);
      this.tooLow = 0;
    } catch (error) {
      throw new Error(`[SNAPSHOT_FINISH FAILED]: ${error}`);
    }
  }

  cleanup(): void {
    this.life.close();
  }

  private leave(): void {
    endAIWork();
    // Both lock the note, which goes on in the other view.
    removeMarks();
    if (isSnapshotShown()) endSnapshot();
    this.root?.unmount();
    appStore.dispatch(actions.cleanupData());
  }
}

(globalThis as { Outline?: typeof Outline }).Outline = Outline;

export default Outline;
