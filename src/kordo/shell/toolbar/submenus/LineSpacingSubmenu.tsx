/*
 * Offers preset line spacings and a custom field with step buttons. Preset rows carry their
 * command in data attributes, while the custom part sends its value through apply. Typed text is
 * held back until the field is left or finish is called through useOpenEdit; the steps and the
 * switch to custom send at once.
 */
import { useState } from 'react';
import { EventAction, EventLabel } from '../../../../common/analytics/vocabulary';
import { useOpenEdit } from '../../../../common/note/useNote';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import { platform } from '../../../base/config/platform';
import { getEditorInstance } from '../../../base/editor/editorInstance';
import { noteLives } from '../../../base/editor/noteLives';
import { kordoL10n } from '../../../base/l10n/localizer';
import { closeSubmenu, runToolbarCommand } from '../runToolbarItem';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { SubmenuItem } from './SubmenuItem';
import classes from './submenu.module.css';

/**
 * The first entry is also the fallback when no line height is known, and its row is labelled
 * Default, so its place matters.
 */
const presets = ['1.65', '1.0', '1.5', '2.0', '2.5', '3.0'];
/**
 * Compared as numbers, so a current value of 1 matches '1.0'.
 */
const isPreset = (value: number) => presets.some(preset => Number(preset) === value);
/**
 * Lets through text on its way to a number: '', '1', '1.' and '1.5' pass, while '.5', '1.55' and
 * '00' don't.
 */
const isTypeable = (text: string) => /^(?:|\d+(?:\.\d?)?)$/.test(text) && !text.startsWith('00');

function apply(value: string): void {
  analyticsHelper(EventLabel.ClickLineSpace, EventAction.ToolbarTop);
  // Half typed, it may end in a point.
  runToolbarCommand('lineheight', String(Number(value)));
}

export function LineSpacingSubmenu({ container, state }: SubmenuProps) {
  // A missing, zero or non-numeric value falls back to 1.65.
  const currentLineHeight = Number(state.styles.value.lineheight) || Number(presets[0]);
  // This and the text below take their start from the spacing at mount. With 1.8 the custom row is
  // ticked and the field holds '1.8'; with 1.5 the preset is ticked and the field holds '1'.
  const [isCustom, setCustom] = useState(!isPreset(currentLineHeight));
  const [text, setText] = useState(isPreset(currentLineHeight) ? '1' : String(currentLineHeight));
  const [isTyped, setTyped] = useState(false);
  const finish = () => {
    // Leaving an untouched or emptied field sends nothing, so the spacing stays as it was.
    if (!isTyped || !text) return;
    // Cleared so that a later blur or write without new typing doesn't send the same value again.
    setTyped(false);
    apply(text);
  };
  useOpenEdit(noteLives, { write: finish, close: closeSubmenu });

  // Switching from a preset applies the field's text at once. When custom is already on it does
  // nothing, so clicks inside the field don't send the value again.
  const startCustom = () => {
    if (isCustom) return;
    setCustom(true);
    apply(text);
  };
  const step = (by: number) => {
    // Clamped to 0 through 100, then rounded to one decimal: '99.8' plus 0.5 gives '100', and
    // '0.3' minus 0.5 gives '0'. The outer Number drops a trailing zero, so '1.5' plus 0.5 becomes
    // '2', not '2.0'.
    const next = String(Number(Math.min(Math.max(Number(text) + by, 0), 100).toFixed(1)));
    setText(next);
    // Passes next itself, because text still holds the old value until the next render.
    apply(next);
  };
  return (
    <SubmenuBox container={container} width={176}>
      {presets.map((preset, i) => (
        <SubmenuItem
          key={preset}
          ticked={!isCustom && Number(preset) === currentLineHeight}
          data-cmd="lineheight"
          data-value={preset}
          data-event-label={EventLabel.ClickLineSpace}
        >
          {i === 0 ? kordoL10n.t('Default') : preset}
        </SubmenuItem>
      ))}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field inside takes the focus. */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as above. */}
      <div
        className={classes.custom}
        onClick={event => {
          event.stopPropagation();
          // What is typed next takes the place of the spacing that it begins with.
          if (!isCustom) event.currentTarget.querySelector('input')?.select();
          startCustom();
        }}
      >
        <span className={classes.tick}>{isCustom && <Icon icon={commonIcons.check} size={14} />}</span>
        <label className={classes.label}>
          {kordoL10n.t('Custom')}
          <input
            className={classes.field}
            inputMode="decimal"
            readOnly={!isCustom}
            value={text}
            onChange={({ target }) => {
              // Many keyboards have a comma there. Left out, it would make the number ten times as large.
              const next = target.value.replace(',', '.');
              // Without a state change React puts the former text back, so refused input leaves no
              // trace in the field.
              if (!isTypeable(next)) return;
              // '100.5' becomes '100', whereas '100.' stays as typed.
              setText(Number(next) > 100 ? '100' : next);
              setTyped(true);
            }}
            onBlur={finish}
            onKeyDown={event => {
              // Who goes on with Tab has set nothing.
              if (/^\d$/.test(event.key)) setCustom(true);
              if (event.key !== 'Enter') return;
              // The key must not arrive in the note.
              event.preventDefault();
              // Coming from a preset, this sends the text even if nothing was typed. When custom
              // is already on, the sending is left to the blur below, which runs finish.
              startCustom();
              event.currentTarget.blur();
              getEditorInstance()?.view.focus();
            }}
          />
        </label>
        {isCustom && (
          <span className={classes.steps}>
            <button type="button" aria-label="+0.5" onClick={() => step(0.5)}>
              <Icon icon={commonIcons.chevronUp} size={12} />
            </button>
            <button type="button" aria-label="−0.5" onClick={() => step(-0.5)}>
              <Icon icon={commonIcons.chevronDown} size={12} />
            </button>
          </span>
        )}
      </div>
      {platform.getIsWin() && (
        <SubmenuItem arrow data-notify="openClientLineHeightSetting">
          {kordoL10n.t('SelectMenu.Default Lineheight')}
        </SubmenuItem>
      )}
    </SubmenuBox>
  );
}
