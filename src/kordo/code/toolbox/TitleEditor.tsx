import { useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import classes from './toolbox.module.css';

const mostUnits = 100;

/** The title as far as there is room for it; a Chinese character takes the room of two letters. */
export function limitTitle(title: string): string {
  let units = 0;
  for (let index = 0; index < title.length; index++) {
    units += /[\u4e00-\u9fa5]/.test(title[index]) ? 2 : 1;
    if (units > mostUnits) return title.slice(0, index);
  }
  return title;
}

interface TitleEditorProps {
  /** Old blocks have none at all. */
  title: string | undefined;
  editable: boolean;
  isMobile: boolean;
  printMode: boolean;
  onChange: (title: string) => void;
  onDone: () => void;
  /** The keyboard goes on in the code, which takes the focus. */
  onLeaveByKey: () => void;
}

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
  const lastTap = useRef(0);
  const shown = title ?? kordoL10n.t('Code Title Placeholder');
  const edit = () => {
    if (!editable) return;
    setDraft(shown);
    setEditing(true);
  };

  if (isEditing) {
    return (
      <input
        // biome-ignore lint/a11y/noAutofocus: it was asked for.
        autoFocus
        className={`cm-title ${classes.input}`}
        value={draft}
        placeholder={kordoL10n.t('Code Title Placeholder')}
        aria-label={kordoL10n.t('Input CodeBlock Name')}
        onFocus={event => {
          pageCommands()?.execCommand('virtualselection', false);
          event.target.select();
        }}
        onChange={event => {
          // Half a syllable of an input method isn't to be cut.
          const isComposing = (event.nativeEvent as InputEvent).isComposing;
          const next = isComposing ? event.target.value : limitTitle(event.target.value);
          setDraft(next);
          if (!isComposing) onChange(next);
        }}
        onCompositionEnd={event => {
          const next = limitTitle(event.currentTarget.value);
          setDraft(next);
          onChange(next);
        }}
        onKeyDown={event => {
          if (event.key.toLowerCase() === 'c' && (event.ctrlKey || event.metaKey))
            HostNotifier.send('copy', {});
          if (!['Enter', 'Escape'].includes(event.key) || event.nativeEvent.isComposing) return;
          event.preventDefault();
          onLeaveByKey();
        }}
        onBlur={() => {
          setEditing(false);
          onDone();
        }}
      />
    );
  }
  const words = shown || (printMode ? '' : kordoL10n.t('Input CodeBlock Name'));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button beside it does the same by key.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <div
      className={`cm-title ${classes.title} ${shown ? '' : classes.isEmpty}`}
      onMouseDown={event => {
        if (event.detail > 1) event.preventDefault();
      }}
      onDoubleClick={isMobile ? undefined : edit}
      onClick={() => {
        if (!isMobile) return;
        const now = Date.now();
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
