import { type KeyboardEvent, type MouseEvent, useEffect, useState } from 'react';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { historyKey } from '../../../common/dom/undo/historyKeys';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { isInOneTextblock } from '../../base/document/places';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { kordoL10n } from '../../base/l10n/localizer';
import { setSearchAndReplaceDialog, TABS } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { usePanelEdges } from '../../base/widgets/sheet/useShownPart';
import { closeSearch, replaceAll, replaceCurrent, search, step } from './searchAndReplace';
import classes from './searchDialog.module.css';

const dialogOf = (state: StoreState) => state.searchAndReplaceDialog;
const t = (key: string) => kordoL10n.t(key);
const change = (record: Partial<StoreState['searchAndReplaceDialog']>) =>
  dispatchToStore(setSearchAndReplaceDialog(record));

/** What one looks for can be written on after the press. */
function keepFocus(event: MouseEvent): void {
  if (fieldInUse()?.name === 'search') event.preventDefault();
}

/** By its button, which leaves the focus where one writes. */
function close(): void {
  const { activeElement: focused } = document;
  closeSearch(!focused || focused === document.body || !!focused.closest('search'));
}

interface IconButtonProps {
  label: string;
  icon: IconSymbol;
  onMouseDown?: (event: MouseEvent) => void;
  run: () => void;
}

function IconButton({ label, icon, onMouseDown = keepFocus, run }: IconButtonProps) {
  return (
    <button
      type="button"
      className={classes.iconButton}
      aria-label={label}
      title={label}
      onMouseDown={onMouseDown}
      onClick={run}
    >
      <Icon icon={icon} size={16} />
    </button>
  );
}

/** Nobody looks for more letters, nor can the browser. */
const longestTerm = 1000;

/** What was selected in one line when the dialog opened is what is looked for. */
function selectedText(): string {
  const view = getEditorInstance()?.view;
  if (!view) return '';
  const { selection, doc } = view.state;
  const text = isInOneTextblock(selection) ? doc.textBetween(selection.from, selection.to) : '';
  return text.length > longestTerm || text.includes('\n') ? '' : text;
}

/** Only as the dialog opens: who comes back to the window writes on. */
const selectText = (field: HTMLInputElement | null) => field?.select();

function Dialog() {
  const { replace, caseSensitive, currentTab, matchesCount, focusedIndex } = useStoreValue(dialogOf);
  const editable = useCanWrite();
  const [text, setText] = useState(selectedText);
  const [isAskedToReplace, askToReplace] = useState(false);
  const isReplacing = currentTab === TABS.REPLACE && editable;
  const isFound = matchesCount > 0;
  const { top: marginTop } = usePanelEdges();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the fields search by themselves from then on
  useEffect(() => search(text), []);

  const onKeyDown = (event: KeyboardEvent) => {
    // Escape and Enter also end a composition.
    if (isInputMethodKey(event.nativeEvent)) return;
    // Tab leads to the buttons, too. A text box has taken its keys by now.
    const direction = event.defaultPrevented ? undefined : historyKey(event.nativeEvent);
    if (direction) getEditorInstance()?.execCommand(direction);
    else if (event.key === 'Escape') closeSearch();
    else if (event.key === 'Enter' && (event.target as Element).matches('[name=search], search'))
      step(event.shiftKey ? -1 : 1);
    else if (event.key === 'Enter' && (event.target as Element).matches('[name=replace]'))
      replaceCurrent(replace);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <search
      // Safari gives a pressed button no focus: the keys that follow come here.
      tabIndex={-1}
      className={classes.dialog}
      style={{ marginTop }}
      aria-label={t('Search & Replace')}
      onKeyDown={onKeyDown}
    >
      <div className={classes.row}>
        <input
          name="search"
          // biome-ignore lint/a11y/noAutofocus: the dialog was opened to search.
          autoFocus
          className={classes.input}
          aria-label={t('search')}
          placeholder={t('search')}
          maxLength={longestTerm}
          value={text}
          ref={selectText}
          onChange={event => {
            setText(event.target.value);
            search(event.target.value);
          }}
        />
        <output className={classes.count}>
          {text && `${isFound ? focusedIndex + 1 : 0}/${matchesCount}`}
        </output>
        <button
          type="button"
          className={classes.iconButton}
          aria-label={t('Match case')}
          title={t('Match case')}
          aria-pressed={caseSensitive}
          onMouseDown={keepFocus}
          onClick={() => search(text, !caseSensitive)}
        >
          Aa
        </button>
        <IconButton label={t('prevs')} icon={commonIcons.chevronUp} run={() => step(-1)} />
        <IconButton label={t('next')} icon={commonIcons.chevronDown} run={() => step(1)} />
        {editable && (
          <button
            type="button"
            className={classes.iconButton}
            aria-label={t('replace')}
            title={t('replace')}
            aria-expanded={isReplacing}
            onClick={() => {
              askToReplace(true);
              change({ currentTab: isReplacing ? TABS.SEARCH : TABS.REPLACE });
            }}
          >
            <Icon icon={commonIcons.pencil} size={16} />
          </button>
        )}
        <IconButton
          label={t('ai close')}
          icon={commonIcons.close}
          onMouseDown={event => event.preventDefault()}
          run={close}
        />
      </div>
      {/* Really disabled once all is replaced, a button would lose the focus, and the next keys with it. */}
      {isReplacing && (
        <div className={classes.row}>
          <input
            name="replace"
            // biome-ignore lint/a11y/noAutofocus: the row was opened to write in it.
            autoFocus={isAskedToReplace}
            className={classes.input}
            aria-label={t('replace to')}
            placeholder={t('replace to')}
            value={replace}
            onChange={event => change({ replace: event.target.value, hasReplaced: false })}
          />
          <button
            type="button"
            className={classes.button}
            aria-disabled={!isFound}
            onClick={() => replaceCurrent(replace)}
          >
            {t('replace')}
          </button>
          <button
            type="button"
            className={classes.button}
            aria-disabled={!isFound}
            onClick={() => replaceAll(replace)}
          >
            {t('replace all')}
          </button>
        </div>
      )}
    </search>
  );
}

/** Looks for text in the note, and replaces it. */
export function SearchDialog() {
  return useStoreValue(dialogOf).show && <Dialog />;
}
