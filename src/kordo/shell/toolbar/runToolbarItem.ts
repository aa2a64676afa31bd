/*
 * Carries out what a toolbar control's data attributes ask for: a command, the opening or closing
 * of a submenu, or a message to the host. A command goes through runToolbarCommand, which picks a
 * special action, a block conversion or the plain editor command. The open submenu is kept in the
 * store, so these functions and the components that draw it share that one value.
 */
import { NodeSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { EventAction, EventCategory, EventLabel } from '../../../common/analytics/vocabulary';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { boxKindOf } from '../../base/blocks/boxKinds';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { copyByPlatform } from '../../base/page/browsers';
import { askForFile } from '../../base/resources/askForFile';
import {
  hideInsertMenu,
  hideSelectMenu,
  setSearchAndReplaceDialog,
  updateTopMenu,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { convertBlockFromToolbar } from './convertBlockFromToolbar';

const run = (command: string, value?: unknown) => pageCommands().execCommand(command, value);
const notify = (name: string, info?: object) => HostNotifier.send(name, info);

/**
 * Three ways are tried in turn: the PC client's host pastes by itself, then the browser's own
 * command, and last the clipboard's text, which loses its formatting. A refused clipboard is
 * logged and nothing is inserted.
 */
async function paste(): Promise<void> {
  if (platform.getIsPcClient()) {
    notify('paste');
    return;
  }
  // execCommand returns false where the browser doesn't allow or support it, which leads on to the
  // clipboard API.
  if (document.execCommand('paste')) return;
  try {
    const value = await navigator.clipboard.readText();
    run('paste', { type: 'plain', value });
  } catch (error) {
    getLogger().error('exec paste error:', errorText(error));
  }
}

/** A comment on whole columns is one on their table. */
function selectWholeTable({ state, dispatch }: EditorView): void {
  const { selection, tr } = state;
  if (!(selection instanceof CellSelection) || !selection.isColSelection()) return;
  const { $anchorCell } = selection;
  // The anchor lies in a row, so the walk goes outward from there to the first table or
  // smarttable. A NodeSelection needs the position just before that node.
  for (let depth = $anchorCell.depth; depth > 0; depth--) {
    if (!/^(?:smart)?table$/.test($anchorCell.node(depth).type.name)) continue;
    dispatch(tr.setSelection(NodeSelection.create(tr.doc, $anchorCell.before(depth))));
    return;
  }
}

function comment(view: EditorView): void {
  // The flag has to be exactly true; while the flags are not there yet, no comment starts.
  if (editorStore.getState().selectMenu.currentPosStyles.enabled?.comment !== true) return;
  // This has to come first: the thread command is given no position, so the table must be selected
  // by then.
  selectWholeTable(view);
  run('triggerThreadEditor', {});
  analyticsHelper(EventLabel.PopClickSelection, EventAction.ClickAddComment, EventCategory.BrimleafCommentat);
}

const lists: { readonly [command: string]: string } = {
  insertunorderedlist: 'ul',
  insertorderedlist: 'ol',
  inserttodolist: 'todolist',
};

/** While one writes in the search dialog too, these buttons are the note's. */
const stepNote = (command: 'undo' | 'redo') => () => {
  const field = document.activeElement;
  // The focus leaves the search field for the length of the command and then returns, so that
  // typing goes on there.
  const isSearching = field instanceof HTMLElement && field.matches('search input');
  if (isSearching) field.blur();
  run(command);
  if (isSearching) field.focus();
};

function openSearch(): void {
  dispatchToStore(setSearchAndReplaceDialog({ show: true }));
  // One that is open already takes the keys again.
  const field = document.querySelector<HTMLInputElement>('search input');
  // The query comes right after the dispatch, so a dialog that is not drawn yet gives null and is
  // passed over.
  field?.focus();
  field?.select();
}

/** What some of the toolbar's commands do in place of the editor command of that name. */
const actions: { readonly [command: string]: (view: EditorView, value?: string) => void } = {
  // A caret has no text to strip, so the marks of what is typed next are cleared instead.
  removeformat: view => run(view.state.selection.empty ? 'clearnextinputmarks' : 'removeformat', ''),
  paste,
  copy: copyByPlatform,
  image: () => askForFile({ accept: 'image/*' }),
  file: () => askForFile(),
  fromlibrary: () => askForFile({ library: true }),
  setForecolor: (_view, color) => run('forecolor', color),
  setHighlight: (_view, color) => run('highlight', color),
  comment,
  fontname(_view, name) {
    analyticsHelper(EventLabel.ChangeFont, EventAction.NoteEditorAction, EventCategory.BrimleafFont);
    run('fontname', name);
  },
  undo: stepNote('undo'),
  redo: stepNote('redo'),
  searchAndReplace: openSearch,
};

/**
 * Own properties are asked for, so that a name such as 'constructor' doesn't find something
 * inherited. List commands take their type from the table and ignore the value passed in:
 * 'insertunorderedlist' always converts to 'ul'. A name that no branch knows goes to the editor
 * unchanged.
 */
export function runToolbarCommand(command: string, value?: string): void {
  const view = getEditorInstance()?.view;
  // A shared note that is on its way would get a line more by it, for all who have it.
  const isAwaited = editorStore.getState().noteInformation.realtime && !noteLives.current.stands;
  if (!view || isAwaited) return;
  if (Object.hasOwn(actions, command)) actions[command](view, value);
  else if (Object.hasOwn(lists, command)) convertBlockFromToolbar(command, lists[command], view);
  else if (command === 'heading' || command === 'codeblock' || boxKindOf(command))
    convertBlockFromToolbar(command, value, view);
  else run(command, value);
}

/**
 * The store is touched only when a submenu is open, so this may be called at any time.
 */
export function closeSubmenu(): void {
  if (editorStore.getState().topMenu.expandedSubmenu)
    dispatchToStore(updateTopMenu({ expandedSubmenu: null }));
}

/** Acts on a control of the toolbar or of a submenu, which carries what it does in its attributes. */
export function runToolbarItem(element: HTMLElement): void {
  // The first attribute present decides: a command goes before a submenu, and a submenu before a
  // message. All values are strings, hence the comparison of keepopen with 'true'.
  const { cmd, value, submenu, eventLabel, keepopen, notify: notification } = element.dataset;
  dispatchToStore(hideInsertMenu());
  dispatchToStore(hideSelectMenu());
  if (eventLabel) analyticsHelper(eventLabel, EventAction.ToolbarTop);
  if (cmd) {
    runToolbarCommand(cmd, value);
    // Controls that are pressed several times in a row can keep their submenu open with keepopen.
    if (keepopen !== 'true') closeSubmenu();
  } else if (submenu) {
    const open = editorStore.getState().topMenu.expandedSubmenu;
    // This is asked before the toggle, so it is sent when the font submenu closes as well.
    if (submenu === 'fontname') notify('getRecentlyUsedFonts');
    // With 'fontname' open, pressing it again gives null and closes it; pressing another submenu's
    // control switches straight to that one.
    dispatchToStore(updateTopMenu({ expandedSubmenu: open === submenu ? null : submenu }));
  } else if (notification) {
    notify(notification);
    closeSubmenu();
  }
}
