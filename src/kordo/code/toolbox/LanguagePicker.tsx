/*
 * Shows a button with the current language and, while open, a panel to search for another. The
 * picker owns the open state; the panel owns the search text, which is gone once the panel closes.
 * `searchLanguages` filters the options on each render, the arrow keys move an index through the
 * results, and Enter or a click hands the name to `onChoose`, which the picker wraps so that the
 * panel closes too. The arrows leave the focus in the search field: the highlighted row is only
 * drawn as such.
 */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { TextField } from '../../../common/ui/controls/TextField';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import { escapeRegExp } from '../../base/text/escapeRegExp';
import { ToolPopover } from './ToolPopover';
import classes from './toolbox.module.css';

/** The names that hold the text, the earliest match first; then those that hold its characters in order. */
export function searchLanguages(names: readonly string[], text: string): string[] {
  const wanted = text.toLowerCase();
  // An empty text finds nothing rather than everything; the panel then shows its two standing
  // lists instead of results.
  if (!wanted) return [];
  const places = names.map(name => ({ name, at: name.toLowerCase().indexOf(wanted) }));
  // The sort is stable, so names matched at the same place keep their order from `names`.
  const whole = places.filter(({ at }) => at >= 0).sort((a, b) => a.at - b.at);
  // "js" becomes `j+.*s+`, which finds "javascript" although "js" doesn't stand in it in one
  // piece. Each character is escaped by itself, so that a typed "+" or "." doesn't act as an
  // operator of the pattern.
  const inOrder = new RegExp([...wanted].map(character => `${escapeRegExp(character)}+`).join('.*'));
  // `at < 0` keeps a name that is already in `whole` from being listed twice.
  const apart = places.filter(({ name, at }) => at < 0 && inOrder.test(name.toLowerCase()));
  return [...whole, ...apart].map(({ name }) => name);
}

interface LanguagePickerProps {
  lang: string;
  options: readonly string[];
  /** Those that stand first. */
  hot: readonly string[];
  disabled: boolean;
  onChoose: (language: string) => void;
  /** The keyboard goes on in the code. */
  onLeaveByKey: () => void;
  onOpenChange: (isOpen: boolean) => void;
}

type PanelProps = Pick<LanguagePickerProps, 'lang' | 'options' | 'hot' | 'onChoose' | 'onLeaveByKey'>;

function LanguagePanel({ lang, options, hot, onChoose, onLeaveByKey }: PanelProps) {
  const [text, setText] = useState('');
  const [focused, setFocused] = useState(0);
  // Set only while there are search results: the rows of the standing lists are drawn without a
  // focused one.
  const focusedRow = useRef<HTMLButtonElement>(null);
  const results = searchLanguages(options, text);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row that is focused now.
  useLayoutEffect(() => {
    focusedRow.current?.scrollIntoView({ block: 'nearest' });
  }, [focused, text]);

  const onKeyDown = (event: KeyboardEvent) => {
    const moved = { ArrowDown: focused + 1, ArrowUp: focused - 1 }[event.key];
    // Other keys, and arrows without results, keep their usual effect in the text field.
    if (moved === undefined || !results.length) return;
    event.preventDefault();
    // The index stops at both ends: with 3 results, ArrowDown on 2 gives 3 and is held at 2, and
    // ArrowUp on 0 gives -1 and is held at 0.
    setFocused(Math.max(0, Math.min(moved, results.length - 1)));
  };
  // Pressing the mouse on a row is kept from taking the focus out of the search field; the click
  // still chooses.
  const row = (name: string, isFocused = false) => (
    <button
      key={name}
      ref={isFocused ? focusedRow : undefined}
      type="button"
      aria-current={name === lang || undefined}
      className={`${classes.menuItem} ${isFocused ? classes.focusedLang : ''} ${name === lang ? classes.langSelected : ''}`}
      onMouseDown={event => event.preventDefault()}
      onClick={() => onChoose(name)}
    >
      <span className={classes.label}>{name}</span>
      {name === lang && <Icon icon={commonIcons.check} size={16} className={classes.tick} />}
    </button>
  );
  const title = (words: string) => <div className={classes.langGroupTitle}>{words}</div>;
  return (
    <>
      <div className={classes.langFilter}>
        <Icon icon={commonIcons.search} size={16} />
        <TextField
          autoFocus
          value={text}
          placeholder={kordoL10n.t('Code Language Search')}
          aria-label={kordoL10n.t('Code Language Search')}
          onChange={next => {
            setText(next);
            // The new results may be fewer, and the old index could point past their end.
            setFocused(0);
          }}
          onKeyDown={onKeyDown}
          onEnter={() => {
            if (!results.length) return;
            // Choosing closes the panel first, then the focus is sent on. A click only chooses,
            // without `onLeaveByKey`.
            onChoose(results[focused]);
            onLeaveByKey();
          }}
        />
      </div>
      <div className={classes.languages}>
        {text ? (
          <>
            {title(
              results.length
                ? `${results.length} ${kordoL10n.t('Code Language Search Results')}`
                : kordoL10n.t('Code Language Search Fail'),
            )}
            {results.map((name, index) => row(name, index === focused))}
          </>
        ) : (
          <>
            {title(kordoL10n.t('Code Language Pin'))}
            {hot.map(name => row(name))}
            <hr className={classes.divider} />
            {title(kordoL10n.t('Code Language All'))}
            {options.map(name => row(name))}
          </>
        )}
      </div>
    </>
  );
}

/** The code's language, and the way to another. */
export function LanguagePicker({ disabled, onOpenChange, onChoose, ...panel }: LanguagePickerProps) {
  // The popover's anchor. It is null until the button is mounted, hence the check before the
  // popover is drawn.
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  // Own state and the parent's knowledge of it change together, so opening and closing should go
  // through here.
  const show = (shown: boolean) => {
    setOpen(shown);
    onOpenChange(shown);
  };
  return (
    <>
      <button
        ref={button}
        type="button"
        className={`${classes.btn} ${classes.lang}`}
        disabled={disabled}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onMouseDown={event => event.preventDefault()}
        onClick={() => show(!isOpen)}
      >
        {panel.lang}
        <Icon icon={commonIcons.chevronDown} size={12} />
      </button>
      {isOpen && button.current && (
        <ToolPopover
          anchor={button.current}
          label={kordoL10n.t('Code Language')}
          placement="top-start"
          className={classes.languageSelectPanel}
          onClose={() => show(false)}
          onLeaveByKey={panel.onLeaveByKey}
        >
          <LanguagePanel
            {...panel}
            onChoose={language => {
              onChoose(language);
              show(false);
            }}
          />
        </ToolPopover>
      )}
    </>
  );
}
