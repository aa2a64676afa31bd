/*
 * Turns a list of entries into rows for a phone: plain actions, dividers, submenus with colour
 * pickers, and a grid of callout colours. Every entry is drawn by its `type`, and its ids and keys
 * come from its index in the list. Taps call the entry's own `action`; what is open or was last
 * chosen is kept here, so the marks change without waiting for a new `menu`.
 */
import { type CSSProperties, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import { MobileColorPicker, type MobileColorPickerProps } from './MobileColorPicker';

interface ColourEntry
  extends Pick<MobileColorPickerProps, 'label' | 'value' | 'showApplyAllBtn' | 'customColorPickerPalette'> {
  type: 'colorpicker';
  /**
   * Called with the picker's id, such as `submenu-1-cp-0`, not with that of the submenu.
   */
  action: MobileColorPickerProps['doAction'];
  enabled?: boolean;
}

interface CalloutColour {
  id: string;
  color: string;
  label: string;
}

export type MobileMenuEntry = { enabled?: boolean } & (
  | {
      type: 'item';
      label: string;
      /** What stands for the names in braces in the label's text. */
      replacements?: Record<string, string>;
      /**
       * Handed back to `action` unchanged. Exactly `true` also draws a check mark; other truthy
       * values don't.
       */
      value?: unknown;
      isOpenExternalContainer?: boolean;
      action: (id: string, value: unknown) => void;
    }
  | { type: 'submenu'; label: string; items: ColourEntry[] }
  | { type: 'divider'; extraStyle?: CSSProperties }
  | {
      type: 'calloutColor';
      label: string;
      colors: CalloutColour[];
      selectedId?: string;
      action: (id: string, colour: string, label: string) => void;
    }
);

/**
 * An entry without `enabled` is shown: it takes an explicit false to hide it.
 */
const isShown = ({ enabled }: { enabled?: boolean }) => enabled !== false;

/** Keeps light colours visible on a light sheet, and dark ones on a dark one. */
const outlines: Record<string, string> = {
  '#FAFAFC': 'rgba(0, 0, 0, 0.06)',
  '#FFFFFF': 'rgba(0, 0, 0, 0.06)',
  '#383838': 'rgba(0, 0, 0, 0.14)',
  '#333333': 'rgba(0, 0, 0, 0.14)',
};

function swatchStyle(colour = ''): CSSProperties {
  // Looked up in upper case, so `#ffffff` gets its outline too. A colour outside the table, or
  // none, gives undefined and thus no shadow.
  const outline = outlines[colour.toUpperCase()];
  return { backgroundColor: colour, boxShadow: outline && `inset 0 0 0 1px ${outline}` };
}

/** What can be done with a block or a table, as a phone shows it. */
export default function MobileMenus(props: { menu?: MobileMenuEntry[]; darkmodeEnabled?: boolean }) {
  const { menu = [], darkmodeEnabled } = props;
  // Holds the id of one submenu, so opening another closes the first.
  const [open, setOpen] = useState<string>();
  // The last colour picked in each submenu, by the submenu's id. In the header's swatch it takes
  // precedence over the entry's `value`.
  const [chosen, setChosen] = useState<Record<string, string>>({});
  // Taken from the first callout entry on the first render; a later `selectedId` is not followed.
  const [callout, setCallout] = useState(() => menu.find(entry => entry.type === 'calloutColor')?.selectedId);
  const t = (key: string) => kordoL10n.t(key);

  const draw = (entry: MobileMenuEntry, index: number) => {
    if (!isShown(entry)) return null;
    if (entry.type === 'divider') return <hr key={`divider-${index}`} style={entry.extraStyle} />;
    if (entry.type === 'item') {
      const { label, replacements, value, isOpenExternalContainer, action } = entry;
      // Hidden entries and dividers count in the index: an item after one of each is `menu-2`,
      // whether or not the hidden one is shown.
      const id = `menu-${index}`;
      return (
        <button key={id} type="button" className="row" onClick={() => action(id, value)}>
          {kordoL10n.t(label, replacements)}
          <span>
            {value === true && <Icon icon={commonIcons.check} />}
            {isOpenExternalContainer && <Icon icon={commonIcons.chevronRight} />}
          </span>
        </button>
      );
    }
    if (entry.type === 'submenu') {
      const id = `submenu-${index}`;
      // Filtered before the pickers are numbered, so, unlike the entries of the menu, hidden ones
      // leave no gap in the ids.
      const pickers = entry.items.filter(item => item.type === 'colorpicker' && isShown(item));
      return (
        <section key={id}>
          <button
            type="button"
            className="row"
            aria-expanded={open === id}
            onClick={() => setOpen(open === id ? undefined : id)}
          >
            {t(entry.label)}
            <span>
              {pickers.map(({ value }, i) => (
                <i key={`${id}-${String(i)}`} className="swatch" style={swatchStyle(chosen[id] ?? value)} />
              ))}
              <Icon icon={open === id ? commonIcons.chevronUp : commonIcons.chevronDown} />
            </span>
          </button>
          {open === id &&
            pickers.map(({ label, value, showApplyAllBtn = false, customColorPickerPalette, action }, i) => (
              <MobileColorPicker
                key={`${id}-cp-${String(i)}`}
                id={`${id}-cp-${i}`}
                label={label}
                value={value}
                showApplyAllBtn={showApplyAllBtn}
                customColorPickerPalette={customColorPickerPalette}
                darkmodeEnabled={darkmodeEnabled}
                doAction={(pickerId, colour, options) => {
                  // Remembered under the submenu's `id`, while `action` gets the picker's.
                  setChosen(before => ({ ...before, [id]: colour }));
                  action(pickerId, colour, options);
                }}
              />
            ))}
        </section>
      );
    }
    // Two lines of up to eight: ten colours give eight and two, and any after the sixteenth are
    // not drawn. With eight or fewer the second line is empty, and its key is `none`.
    if (entry.type === 'calloutColor')
      return (
        <section key={`menu-${index}`}>
          <div className="row">{t(entry.label)}</div>
          {[entry.colors.slice(0, 8), entry.colors.slice(8, 16)].map(line => (
            <div key={line[0]?.id ?? 'none'} className="swatches">
              {line.map(({ id, color, label }) => (
                <button
                  key={id}
                  type="button"
                  style={{ backgroundColor: color, borderColor: color }}
                  aria-label={label}
                  aria-pressed={id === callout}
                  onClick={() => {
                    setCallout(id);
                    entry.action(id, color, label);
                  }}
                />
              ))}
            </div>
          ))}
        </section>
      );
    // Reached by a `type` outside the union, which the compiler can't rule out for data built at
    // run time.
    return null;
  };
  return <div className="mobile-menus">{menu.map(draw)}</div>;
}
