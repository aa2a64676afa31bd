/*
 * Shows a code block's title and swaps it for a text field while it is edited. `edit` starts a
 * session by filling the draft and resetting the refs; typing then updates `draft`, and `write`
 * passes on the shortened text if it differs from `written`. Text of an input method stays uncut
 * in the draft until its composition ends. Enter, Escape and Tab only call `onLeaveByKey`; the
 * field closes when it loses the focus.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { isWindowLeft } from '../../../common/dom/isWindowLeft';
import { shortcutKey } from '../../../common/dom/shortcutKey';
import { cutTo } from '../../../common/text/cutTo';
import { TextField } from '../../../common/ui/controls/TextField';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideSelectMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import classes from './toolbox.module.css';

/**
 * Room for 100 letters or 50 Chinese characters.
 */
const mostUnits = 100;

/** The title as far as there is room for it; a Chinese character takes the room of two letters. */
export function limitTitle(title: string): string {
  let units = 0;
  for (let index = 0; index < title.length; index++) {
    units += /[\u4e00-\u9fa5]/.test(title[index]) ? 2 : 1;
    // Exactly 100 units still fit. After 99 letters a Chinese character makes 101, so the cut is
    // at index 99, before that character.
    if (units > mostUnits) return cutTo(title, index);
  }
  return title;
}

interface TitleEditorProps {
  /** Old blocks have none at all. */
  title: string | undefined;
  editable: boolean;
  isMobile: boolean;
  printMode: boolean;
  /** `goesOn`: the title has changed before since its field was opened. */
  onChange: (title: string, goesOn: boolean) => void;
  onDone: () => void;
  /** The keyboard goes on in the code, which takes the focus. */
  onLeaveByKey: () => void;
}

/**
 * In milliseconds, as it is compared with differences of `Date.now()`.
 */
const doubleTap = 300;

/** The block's name, which becomes a field by a double click. */
export function TitleEditor({
  title,
  editable,
  isMobile,
  printMode,
  onChange,
  onDone,
  onLeaveByKey,
}: TitleEditorProps) {
  const [isEditing, setEditing] = useState(false);
  const [draft, setDraft] = useState('');
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    // Selects the whole title once the field is there, so that typing replaces it.
    if (isEditing) field.current?.select();
  }, [isEditing]);
  const lastTap = useRef(0);
  const isComposing = useRef(false);
  /** What the note has. */
  const written = useRef('');
  // Handed on as `goesOn`: false for the first change of a session, true for those after it.
  const hasWritten = useRef(false);
  // Only a missing title gets the placeholder; an empty one stays empty.
  const shown = title ?? kordoL10n.t('Code Title Placeholder');
  const edit = () => {
    if (!editable) return;
    setDraft(shown);
    // The placeholder of an untitled block counts as written too, so opening and leaving the field
    // doesn't make it a title.
    written.current = shown;
    hasWritten.current = false;
    isComposing.current = false;
    setEditing(true);
  };

  if (isEditing) {
    const close = () => {
      setEditing(false);
      onDone();
    };
    // Half a syllable of an input method isn't to be cut, but belongs into a save.
    const write = (text: string) => {
      const next = limitTitle(text);
      // Also stops text beyond the limit: a letter added to the end of a full title is cut off
      // again, and nothing has changed.
      if (next === written.current) return;
      onChange(next, hasWritten.current);
      hasWritten.current = true;
      written.current = next;
    };
    return (
      <TextField
        autoFocus
        className={`cm-title ${classes.input}`}
        value={draft}
        placeholder={kordoL10n.t('Code Title Placeholder')}
        aria-label={kordoL10n.t('Input CodeBlock Name')}
        edit={{ lives: noteLives, write, close }}
        ref={field}
        onFocus={() => {
          pageCommands()?.execCommand('virtualselection', false);
          dispatchToStore(hideSelectMenu());
        }}
        onChange={text => {
          setDraft(isComposing.current ? text : limitTitle(text));
          if (!isComposing.current) write(text);
        }}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={({ currentTarget: { value } }) => {
          // The flag falls first, so that later changes are cut and written again. If a change
          // event with the same text follows, `write` finds it equal to `written` and does
          // nothing.
          isComposing.current = false;
          setDraft(limitTitle(value));
          write(value);
        }}
        onKeyDown={event => {
          if (event.key === 'Tab') {
            // Otherwise the browser would move the focus by its own tab order.
            event.preventDefault();
            onLeaveByKey();
          }
          if (shortcutKey(event) === 'c' && (event.ctrlKey || event.metaKey)) HostNotifier.send('copy', {});
        }}
        onEnter={onLeaveByKey}
        onEscape={onLeaveByKey}
        onBlur={event => {
          // While `isWindowLeft` holds for the blur, the field stays open with its draft.
          if (!isWindowLeft(event)) close();
        }}
      />
    );
  }
  // Unlike `shown`, this also replaces an empty title, by a hint that is left out in print.
  const words = shown || (printMode ? '' : kordoL10n.t('Input CodeBlock Name'));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button beside it does the same by key.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <div
      className={`cm-title ${classes.title} ${shown ? '' : classes.isEmpty}`}
      onMouseDown={event => {
        // The second press of a double click would otherwise select a word of the title.
        if (event.detail > 1) event.preventDefault();
      }}
      onDoubleClick={isMobile ? undefined : edit}
      onClick={() => {
        if (!isMobile) return;
        const now = Date.now();
        // Taps at 1000 and 1250 are 250 apart and open the field; at 1000 and 1400 they don't, and
        // the later one becomes the start of a new pair.
        if (now - lastTap.current <= doubleTap) edit();
        lastTap.current = now;
      }}
    >
      <span className={classes.titleShow}>{words}</span>
      {editable && !printMode && !isMobile && (
        <button
          type="button"
          className={`${classes.btn} ${classes.img} ${classes.hoverShow}`}
          aria-label={kordoL10n.t('Input CodeBlock Name')}
          onClick={edit}
        >
          <Icon icon={commonIcons.pencil} size={14} />
        </button>
      )}
    </div>
  );
}
