/*
 * Offers what can be done with a complete answer: take it into the note, have it reworked, go on,
 * start again or give it up. Buttons and menu entries meet in run, which closes an open menu,
 * holds back writing into a read-only note and then calls the matching action. Taking or giving up
 * goes through finish and ends the panel; continuing, reloading and adjusting hand over to the
 * caller and keep it open.
 */
import type { EditorView } from 'prosemirror-view';
import { type ReactNode, useMemo, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { provideSymbol } from '../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { WriteMode } from '../../base/config/AIConfig';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorStore } from '../../base/store/editorStore';
import type { AIResultBlock } from '../answer/answerTypes';
import { contextLimit, getSelectionText } from '../context/aiContext';
import { AIPopoverMode, AIPopoverStatus } from '../context/popoverStates';
import { aiConfig, nameIn, scenarioOf } from '../context/scenarios';
import '../gateway/viewAIHelper';
import { AIActionMenu } from './AIActionMenu';
import { report } from './aiAnalytics';
import { aiIcons } from './aiIcons';
import { type AIMenuItem, AIMenuItemType, AIResultAction, extraFields, scenarioEntry } from './menuEntries';
import classes from './popover.module.css';

export interface AIResultButtonsProps {
  view: EditorView;
  status: string;
  mode: string;
  /** The answer on screen has fully arrived. */
  responseEnd: boolean;
  /**
   * Called only when an answer is taken, so the blocks are those of that moment.
   */
  getNodeList: () => AIResultBlock[];
  execReload: () => void;
  execContinueAfter: () => void;
  execAIByPageContent: (scenario: string, fields: Record<string, unknown>, onAnswer: boolean) => void;
  hideAIPopover: () => void;
}

/** The ways to rework an answer that the host has configured. */
function adjustMenu(isChinese: boolean): AIMenuItem[] {
  // This comes from the host, so its shape is checked: anything but an array gives an empty menu.
  const elements = aiConfig().adjust;
  if (!Array.isArray(elements)) return [];
  // Entries whose scenario isn't known are left out. The index in the host's list serves as id, so
  // it stays the same for an entry even if others before it are skipped.
  return elements.flatMap((element, index) => {
    const scenario = scenarioOf(element?.scenarioName);
    if (!scenario) return [];
    const { scenarioName, eventLabel } = element;
    const text = nameIn(isChinese, element);
    return scenarioEntry(scenarioName, scenario, isChinese, { id: String(index), eventLabel, text });
  });
}

const replaceMenu = (): AIMenuItem[] => {
  // Menu entries carry only the id of an icon, so its symbol has to be provided before the menu
  // refers to it.
  for (const { id } of [commonIcons.check, commonIcons.plus]) provideSymbol(id);
  return [
    {
      id: 'replace',
      type: AIMenuItemType.Menu,
      icon: commonIcons.check.id,
      text: kordoL10n.t('ai replace'),
      action: AIResultAction.Replace,
    },
    {
      id: 'insert',
      type: AIMenuItemType.Menu,
      icon: commonIcons.plus.id,
      text: kordoL10n.t('ai insert'),
      action: AIResultAction.Insert,
    },
  ];
};

/** Of a very long text the assistant may have read a part only: the rest would go with what the answer replaces. */
function hasReadAll(): boolean {
  // The first record holds the request that began the conversation, and so the text that was sent
  // from the selection. Later pages may hold only a follow-up.
  const [first] = editorStore.getState().aiPopover.aiWriteRecordList;
  // If no context was sent, the input stands in for it; with neither, the length is 0 and
  // contextLimit alone decides.
  const { input = '', context = input } = first?.requestInfo?.description ?? {};
  // With a context of 500 characters and a selection of 700, the answer may replace the selection
  // only if contextLimit is 700 or more.
  return getSelectionText(undefined, false).trim().length <= Math.max(context.length, contextLimit);
}

/** What can be done with a finished answer. */
export function AIResultButtons(props: AIResultButtonsProps) {
  // The hooks are in the inner component, so an open menu is forgotten as soon as the status is no
  // longer Complete.
  return props.status === AIPopoverStatus.Complete && <ResultButtons {...props} />;
}

function ResultButtons({
  view,
  mode,
  responseEnd,
  getNodeList,
  execReload,
  execContinueAfter,
  execAIByPageContent,
  hideAIPopover,
}: AIResultButtonsProps) {
  // The anchor and the entries are kept together, so one AIActionMenu serves both the adjust and
  // the replace button.
  const [menu, setMenu] = useState<{ anchor: HTMLElement; entries: AIMenuItem[] } | null>(null);
  const closeMenu = () => setMenu(null);

  // The order matters: the blocks are read and put into the note while the session still stands,
  // then the helper is stopped and the panel hidden. Without take, as for giving up, the note
  // isn't touched.
  const finish = (label: string, take?: (blocks: AIResultBlock[]) => void) => {
    take?.(getNodeList());
    // What was taken stays selected, and the writer goes on there.
    view.AIHelper?.stop();
    hideAIPopover();
    report(label);
  };
  const actions: Record<AIResultAction, () => void> = {
    [AIResultAction.Cancel]: () => finish('click_delete'),
    // If part of the selection may not have been read, the answer is inserted instead, so that no
    // text is lost that it doesn't account for.
    [AIResultAction.Replace]: () =>
      finish('click_replace', blocks => view.AIHelper?.[hasReadAll() ? 'replace' : 'insert'](blocks)),
    [AIResultAction.Insert]: () => finish('click_insert', blocks => view.AIHelper?.insert(blocks)),
    [AIResultAction.Save]: () => finish('click_save', blocks => view.AIHelper?.insert(blocks)),
    [AIResultAction.ContinueWrite]() {
      execContinueAfter();
      report('click_continue');
    },
    [AIResultAction.Reload]() {
      execReload();
      report('click_new');
    },
  };
  const canTake = useCanWrite();
  // Only these write into the note. Reloading, continuing and giving up work in a read-only note
  // too.
  const takes = [AIResultAction.Replace, AIResultAction.Insert, AIResultAction.Save];
  const run = (action: AIResultAction) => {
    closeMenu();
    // The answer stays until it can be taken.
    if (!canTake && takes.includes(action)) return;
    // The record names a function for every AIResultAction, so the lookup can't fail, and a new
    // action won't compile until it is given one.
    actions[action]();
  };

  // An entry is either a scenario to run or an action. The fields are optional since the two kinds
  // carry different ones.
  const choose = (event: Event, entry: Partial<AIMenuItem>) => {
    event.stopPropagation();
    event.preventDefault();
    closeMenu();
    const { scenarioName, scenarioType, eventLabel, other, action } = entry;
    // Only scenarios that work on an existing text are run from here. The last argument, true,
    // asks for the answer to be worked on rather than the page.
    if (scenarioName && (scenarioType === WriteMode.Override || scenarioType === WriteMode.Rewrite)) {
      execAIByPageContent(scenarioName, extraFields(other), true);
      report(eventLabel || scenarioName.toLowerCase());
    }
    // Compared with undefined rather than tested for truth, so that an action whose value is 0 or
    // empty would still run.
    if (action !== undefined) run(action);
  };

  // Built once per mount. A change of the language or of the host's list shows when the buttons
  // are mounted again.
  const adjustEntries = useMemo(() => adjustMenu(editorStore.getState().client.isChinese), []);
  const toggle = (entries: AIMenuItem[]) => (event: React.MouseEvent<HTMLElement>) => {
    // Read before setMenu, since currentTarget is only set while the event is being handled and
    // the updater may run later.
    const anchor = event.currentTarget;
    // A second click on the same button closes the menu, while a click on the other one moves it
    // there with that button's entries.
    setMenu(shown => (shown?.anchor === anchor ? null : { anchor, entries }));
  };
  const button = (key: string, onClick: (event: React.MouseEvent<HTMLElement>) => void, more?: ReactNode) => (
    <button type="button" className={classes.button} onClick={onClick}>
      {kordoL10n.t(key)}
      {more}
    </button>
  );
  const arrow = <Icon icon={commonIcons.chevronDown} size={14} />;

  return (
    <div className={classes.results}>
      <TipTarget tip={kordoL10n.t('ai reload')} delay={100}>
        <button
          type="button"
          className={classes.iconButton}
          aria-label={kordoL10n.t('ai reload')}
          onClick={() => run(AIResultAction.Reload)}
        >
          <Icon icon={aiIcons.reload} size={18} />
        </button>
      </TipTarget>
      <fieldset className={classes.group} disabled={!responseEnd}>
        {button(
          'ai adjust',
          event => {
            // toggle returns a handler, which is called at once with this click's event. The click
            // is reported whether it opens or closes the menu.
            toggle(adjustEntries)(event);
            report('click_tidy');
          },
          arrow,
        )}
        {button('ai continue write', () => run(AIResultAction.ContinueWrite))}
      </fieldset>
      <span className={classes.space} />
      {button('ai give up', () => run(AIResultAction.Cancel))}
      {mode === AIPopoverMode.SelectedText ? (
        <span className={classes.split}>
          <button
            type="button"
            className={`${classes.primary} ${classes.splitStart}`}
            disabled={!canTake}
            onClick={() => run(AIResultAction.Replace)}
          >
            {kordoL10n.t('ai replace')}
          </button>
          <button
            type="button"
            className={`${classes.primary} ${classes.splitEnd}`}
            disabled={!canTake}
            aria-label={kordoL10n.t('ai more')}
            aria-haspopup="menu"
            onClick={toggle(replaceMenu())}
          >
            {arrow}
          </button>
        </span>
      ) : (
        <button
          type="button"
          className={classes.primary}
          disabled={!canTake}
          onClick={() => run(AIResultAction.Save)}
        >
          {kordoL10n.t('Save')}
        </button>
      )}
      <AIActionMenu
        key={menu?.entries[0]?.id}
        anchorEl={menu?.anchor ?? null}
        menuList={menu?.entries ?? []}
        onMenuClick={choose}
        onClose={closeMenu}
      />
    </div>
  );
}
