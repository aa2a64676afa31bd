/*
 * Shows one template as a list item with its picture, title and date, and turns clicks and keys
 * into actions from `itemActions`. On a phone a tap opens the menu; elsewhere a click applies the
 * template and a second button opens the menu. The menu is the host's own popup if the host offers
 * version 1 of it, else one drawn in the page. `isMenuOpen` spans the time from the request to the
 * choice or the closing, and keeps the keyboard from opening a second menu.
 */
import { type KeyboardEvent, useRef, useState } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { SpriteIcon } from '../../../looks/SpriteIcon';
import { managerL10n } from '../../app/managerL10n';
import { createMenu } from '../../app/managerStore';
import { askHost, hostVersionOf } from '../../app/pageCapabilities';
import type { TemplateItem } from '../../store/templateTypes';
import { itemActions } from './itemActions';
import classes from './list.module.css';
import { useView } from './viewContext';

const sketches = [classes.sketch0, classes.sketch1, classes.sketch2];

/** Templates without a picture get one of three, and keep it. */
export function sketchOf(guid = ''): number {
  // The first character decides: 'a1' gives 10 % 3 = 1 and '9f' gives 9 % 3 = 0. 'z' is no
  // hexadecimal digit, so its character code counts: 122 % 3 = 2. An empty id has no code either
  // and gives 0.
  const first = guid.charAt(0).toLowerCase();
  const digit = Number.parseInt(first, 16);
  return (Number.isNaN(digit) ? first.charCodeAt(0) || 0 : digit) % 3;
}

/** In the page's language, as the device writes dates in it. */
function dateText(time: string): string {
  // The active locale may be written with an underscore, which `toLocaleDateString` would refuse
  // with a RangeError.
  const locale = managerL10n.activeLocale.replace('_', '-');
  const language = locale.split('-', 1)[0];
  // The user's own variant of the language wins: with the page in 'en_US' and the browser listing
  // 'en-GB', the date is written the British way. If the browser lists no variant, the page's
  // locale is used.
  const own = navigator.languages.find(known => known.split('-', 1)[0] === language);
  return new Date(time).toLocaleDateString(own ?? locale, { dateStyle: 'medium' });
}

export function TemplateListItem({ template, isDated }: { template: TemplateItem; isDated: boolean }) {
  const view = useView();
  const { guid, description, created_ts, previewImage } = template;
  const element = useRef<HTMLLIElement>(null);
  const menuButton = useRef<HTMLButtonElement>(null);
  const lastClick = useRef(0);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const isMobile = view.client === 'ios' || view.client === 'android';

  const openMenu = async (x: number, y: number) => {
    if (!guid) return;
    const actions = itemActions(template, view);
    // Set before the wait for the host's answer, so a key pressed meanwhile finds the menu already
    // open.
    setMenuOpen(true);
    if ((await hostVersionOf('optionsPopup')) !== '1') {
      createMenu({
        xPosition: x,
        yPosition: y,
        items: actions.map(({ label, run }) => ({ type: 'item', label, action: run })),
        onClose: () => setMenuOpen(false),
      });
      return;
    }
    // The host's popup is placed by the whole item, in whole pixels, and not by the point that was
    // clicked.
    const { top, left, bottom, right } = element.current!.getBoundingClientRect();
    const payload = {
      bodyText: '',
      options: actions.map(({ id, label, icon, isDestructive }) => ({
        id,
        label,
        icon,
        ...(isDestructive && { type: 'destructive' }),
      })),
      cancelText: managerL10n.t('Cancel'),
      originationArea: {
        top: Math.round(top),
        left: Math.round(left),
        bottom: Math.round(bottom),
        right: Math.round(right),
      },
    };
    askHost('optionsPopup', payload, answer => {
      // A cancelled or missing answer matches no id: nothing runs, but the menu still counts as
      // closed.
      actions.find(({ id }) => id === answer?.result)?.run();
      setMenuOpen(false);
    });
  };
  // For openings without a pointer position. A click made by keyboard has `detail` 0 and no useful
  // coordinates, so the button's corner is used.
  const openMenuAt = (target: Element) => {
    const { left, top } = target.getBoundingClientRect();
    openMenu(left, top);
  };
  // Relies on `itemActions` putting 'apply' first, whatever the user may do with the template.
  const apply = () => guid && itemActions(template, view)[0].run();
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    // Without this, Enter would also click the button, and the template would be applied while its
    // menu opens.
    event.preventDefault();
    // The menu that it opens would take it for a choice.
    event.stopPropagation();
    // A key held down repeats its event; only the first press counts.
    if (isMenuOpen || event.repeat) return;
    // Phones have no menu button, so there a key applies the template although a tap opens the
    // menu.
    if (menuButton.current) openMenuAt(menuButton.current);
    else apply();
  };
  const onClick = () => {
    // Two clicks less than 100 ms apart count as one. Ignored clicks move the time on as well, so
    // a quick series acts once.
    const isRepeat = Date.now() - lastClick.current < 100;
    lastClick.current = Date.now();
    if (isRepeat) return;
    if (isMobile) openMenuAt(element.current!);
    else apply();
  };

  return (
    <li
      ref={element}
      className={`${classes.item} ${isMenuOpen ? classes.focused : ''} ${isDated && created_ts ? '' : classes.undated}`}
    >
      <button type="button" className={classes.open} onClick={onClick} onKeyDown={onKeyDown}>
        <span
          className={`${classes.picture} ${previewImage ? '' : sketches[sketchOf(guid)]}`}
          style={previewImage ? { backgroundImage: `url("${previewImage}")` } : undefined}
        />
        <span className={classes.title}>{description}</span>
        {isDated && created_ts && (
          <span className={classes.date}>
            {managerL10n.t('Created {DATE}', { DATE: dateText(created_ts) })}
          </span>
        )}
      </button>
      {!isMobile && (
        <button
          ref={menuButton}
          type="button"
          tabIndex={-1}
          className={classes.more}
          aria-label={managerL10n.t('More Options')}
          aria-haspopup="menu"
          onClick={event =>
            event.detail ? openMenu(event.clientX, event.clientY) : openMenuAt(event.currentTarget)
          }
        >
          <SpriteIcon svg={commonIcons.more} size={18} />
        </button>
      )}
    </li>
  );
}
