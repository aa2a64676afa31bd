/*
 * Shows a menu of assistant scenarios at a place given by the opener, with an optional submenu
 * beside the row pointed at. The rows are built from the configured groups, and the position is
 * corrected to keep the list within the window. Pointing at a row measures it and opens or closes
 * its submenu. A choice in either list takes the same path: it opens the popover for a scenario or
 * runs the entry's callback, then closes the menu.
 */
import type { EditorView } from 'prosemirror-view';
import {
  type CSSProperties,
  type MouseEvent,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import { EventAction } from '../../../common/analytics/vocabulary';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { openAIPopover } from '../context/aiContext';
import { aiConfig, nameIn, scenarioOf } from '../context/scenarios';
import { report } from './aiAnalytics';
import { entryElement, MenuEntries, submenuHighest } from './MenuEntries';
import classes from './menu.module.css';
import { type AIMenuItem, scenarioEntry } from './menuEntries';

export interface AIPlaceholderMenuProps {
  view?: EditorView | null;
  /** Where the opener wants it, in the window. */
  style?: CSSProperties;
  menuName?: string;
  onClose: () => void;
}

const highest = 256;
const margin = 10;
const submenuWidth = 150;

interface Row extends AIMenuItem {
  /** The group that begins here. */
  title?: string;
}

export function placeholderMenuRows(menuName: string, isChinese: boolean): Row[] {
  const groups: unknown = aiConfig()[menuName];
  // Anything in the configuration that is not a list counts as no groups, and malformed groups are
  // skipped. Names without a known scenario are dropped before the title is given out, so it lands
  // on the first row that remains. The group's index in the id keeps a scenario listed in two
  // groups apart, as "0-name" and "1-name".
  const rows = (Array.isArray(groups) ? groups : []).flatMap((group, index) => {
    if (typeof group !== 'object' || group === null) return [];
    const names: string[] = Array.isArray(group.scenarios) ? group.scenarios : [];
    return names
      .filter(name => scenarioOf(name))
      .map(name => scenarioEntry(name, scenarioOf(name)!, isChinese, { id: `${index}-${name}` }))
      .map((row, i): Row => (i ? row : { ...row, title: nameIn(isChinese, group) }));
  });
  // The custom entry is left off on mobile, so there the result can be empty. Elsewhere there is
  // at least that one row.
  if (platform.getIsMobile()) return rows;
  const openPanel = () => {
    HostNotifier.send('openAICustomPanel');
    report('custom', EventAction.AICustom);
  };
  return [...rows, { id: 'custom', text: kordoL10n.t('ai menu custom'), callback: openPanel }];
}

/** The scenarios that open from an empty note. */
export default function AIPlaceholderMenu({
  view,
  style = {},
  menuName = 'aiNoContentMenu',
  onClose,
}: AIPlaceholderMenuProps) {
  const isChinese = useStoreValue(state => state.client.locale === 'zh_CN');
  const rows = useMemo(
    () => (view ? placeholderMenuRows(menuName, isChinese) : []),
    [view, menuName, isChinese],
  );
  const [open, setOpen] = useState<{ index: number; top: number; left: number } | null>(null);
  const box = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const sublist = useRef<HTMLDivElement>(null);

  // Lets the listener, which is added only once, call the latest onClose.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const onPress = ({ target }: Event) => {
      if (!box.current?.contains(target as Node)) close();
    };
    document.addEventListener('click', onPress, true);
    return () => document.removeEventListener('click', onPress, true);
  }, []);

  // Without a view there are no rows either. This return has to stay below the hooks, which must
  // run in the same order at every render.
  if (!rows.length) return null;
  const top = Number(style.top) || 0;
  // The full height of 256 is assumed, even for a short list. In a window 800 high, a top of 600
  // would reach 856, so the menu moves up to 800 - 256 - 10 = 534. A very low window gives 0
  // instead of a negative top.
  const isLow = top + highest > window.innerHeight;
  const place = { ...style, top: isLow ? Math.max(0, window.innerHeight - highest - margin) : top };

  const point = (_: MouseEvent, index: number) => {
    // Moving within the same row keeps its submenu without measuring again.
    if (open?.index === index) return;
    const entry = entryElement(list.current, index);
    const { submenus } = rows[index];
    if (!entry || !list.current || !submenus) setOpen(null);
    else {
      const { offsetLeft, offsetWidth } = list.current;
      const { top: listTop, right } = list.current.getBoundingClientRect();
      const fits = right + submenuWidth < window.innerWidth;
      // An estimate, since the submenu is not rendered yet. Four entries of 32 need 4 * 32 + 20 =
      // 148, if the cap allows it. With the list's top at 534 in a window of 800, the lowest top
      // is 800 - 534 - 148 = 118, so a row at 160 gets its submenu at 118.
      const height = Math.min(submenuHighest, submenus.length * entry.offsetHeight + 2 * margin);
      const lowest = window.innerHeight - listTop - height;
      const top = Math.min(entry.offsetTop - list.current.scrollTop, lowest);
      // The submenu goes to the right if 150 more fit there, otherwise to the left, with a gap of
      // 2. Its top depends on the scroll offset at this moment, which is why scrolling the list
      // closes it.
      setOpen({ index, top, left: fits ? offsetLeft + offsetWidth + 2 : offsetLeft - submenuWidth - 2 });
    }
  };
  // A scenario name takes precedence over a callback, and the menu closes in both cases. The
  // popover is opened before the menu closes, and the reported action depends on whether the
  // scenario needs content.
  const choose = (event: MouseEvent, { scenarioName, other, callback }: AIMenuItem) => {
    event.stopPropagation();
    if (scenarioName) {
      openAIPopover(undefined, undefined, scenarioName, other ?? null);
      const { needContent } = scenarioOf(scenarioName) ?? {};
      const action = needContent ? EventAction.AIHelpMeImprove : EventAction.AIHelpMeWrite;
      report(scenarioName.toLowerCase(), action);
    } else callback?.(event);
    onClose();
  };
  const submenu = open && rows[open.index].submenus;
  return (
    <div ref={box} className={`${classes.menu} ${classes.byPointer}`} style={{ position: 'fixed', ...place }}>
      <MenuEntries
        entries={rows}
        selected={open?.index ?? -1}
        list={list}
        style={{ maxHeight: highest }}
        onPoint={point}
        onScroll={() => setOpen(null)}
        onChoose={(event, index) => choose(event, rows[index])}
        titleOf={({ title }: Row) => title && <div className={classes.title}>{title}</div>}
      />
      {submenu && (
        <MenuEntries
          isSubmenu
          entries={submenu}
          selected={-1}
          list={sublist}
          style={{ top: open.top, left: open.left }}
          onPoint={() => {}}
          onChoose={(event, index) => choose(event, submenu[index])}
        />
      )}
    </div>
  );
}
