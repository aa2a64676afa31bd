/*
 * Shows the floating menu for one block, with the kinds it can become and the entries to copy,
 * comment on or delete it. The store holds whether it is open, where, and the callbacks that do
 * the work. While it is open the menu has the focus and the block is selected in the editor. Each
 * way out therefore has to hide it in the store and settle what happens to selection and focus:
 * close does all three, while a chosen entry hides the menu first and then runs its own action.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { textKindOf } from '../../base/blocks/textKinds';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { kordoL10n } from '../../base/l10n/localizer';
import { hideConvertMenu } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';
import { editorIcons } from '../../base/widgets/editorIcons';
import { leaveBlock } from '../../base/writer/leaveSelection';
import { useReturnFocus } from '../../base/writer/useReturnFocus';
import classes from '../blockMenu.module.css';

const menuOf = (state: StoreState) => state.convertMenu;

/** The block, or all text of a list's item and of those below it, was selected for the menu. */
function leaveSelected(): void {
  const view = getEditorInstance()?.view;
  // Without a view the optional call also skips its argument, so no state is read from a missing
  // editor.
  view?.dispatch(leaveBlock(view.state.tr));
}

/** The menu had the focus. */
function goOnInBlock(): void {
  const view = getEditorInstance()?.view;
  // A note that can't be edited doesn't get the focus back.
  if (view?.editable) view.focus();
}

/**
 * For leaving without a choice, by Tab or by the panel itself. An entry must not use it, as the
 * selection would be gone before its action runs.
 */
function close(): void {
  dispatchToStore(hideConvertMenu());
  leaveSelected();
  goOnInBlock();
}

/**
 * Without any kinds the title and the divider are left out, but the entry for deleting is there in
 * each case. Commenting is offered only in a shared note.
 */
function OpenMenu({ pos, menus, nodeTypeName, callbacks, hideCopy }: StoreState['convertMenu']) {
  const menu = useRef<HTMLDivElement>(null);
  const hasComments = useStoreValue(storeSelectors.isNoteShared);
  // The stored top counts from the start of the document, while a DOMRect here is relative to the
  // window: a top of 500 in a page scrolled by 200 gives 300. The rectangle has no size, so the
  // panel is anchored to a point, and as a function it takes the scroll position anew on each
  // call.
  const rect = () => new DOMRect(pos.left, pos.top - (document.scrollingElement?.scrollTop ?? 0), 0, 0);
  // It also goes with its block, which the app may cut, or somebody else delete.
  useReturnFocus();
  // Runs once, after the entries are in the DOM. The focus goes to the block's present kind, or
  // else to the first entry, so that the arrow keys work at once.
  useEffect(() => {
    const entries = menu.current?.querySelectorAll<HTMLElement>('button');
    const current = [...(entries ?? [])].find(entry => entry.getAttribute('aria-checked') === 'true');
    (current ?? entries?.[0])?.focus({ preventScroll: true });
  }, []);

  const move = (event: KeyboardEvent) => {
    const entries = [...(menu.current?.querySelectorAll<HTMLElement>('button') ?? [])];
    // This is -1 while the menu's own element has the focus; arrow down then leads to entry 0.
    const at = entries.indexOf(document.activeElement as HTMLElement);
    const targets: { [key: string]: number } = {
      ArrowDown: at + 1,
      ArrowUp: at - 1,
      Home: 0,
      End: entries.length - 1,
    };
    // Other keys, Enter and the space bar among them, keep their usual effect on the focused
    // button.
    if (event.key !== 'Tab' && !(event.key in targets)) return;
    event.preventDefault();
    // Tab leaves the menu instead of moving through its entries.
    if (event.key === 'Tab') return close();
    // The remainder and at() together make the ends meet. With 5 entries, down from the last gives
    // 5 % 5 = 0, and up from the first gives -1 % 5 = -1, which at() counts from the back.
    entries.at(targets[event.key] % entries.length)?.focus();
  };
  // Makes a click handler that tolerates a missing callback. It leaves the selection as it is, so
  // an entry that wants it gone before its action calls leaveSelected itself.
  const run = (action: (() => void) | null | undefined) => () => {
    dispatchToStore(hideConvertMenu());
    action?.();
  };

  return (
    <FloatingPanel
      label={kordoL10n.t('convert menu title')}
      anchor={rect}
      onClose={close}
      note={{ lives: noteLives }}
    >
      <div
        ref={menu}
        className={classes.menu}
        role="menu"
        tabIndex={-1}
        aria-label={kordoL10n.t('convert menu title')}
        onKeyDown={move}
      >
        {menus?.length > 0 && <div className={classes.title}>{kordoL10n.t('convert menu title')}</div>}
        {(menus ?? []).map(({ name, tip, label }) => (
          <button
            key={name}
            type="button"
            role="menuitemradio"
            aria-checked={name === nodeTypeName}
            className={classes.item}
            onClick={run(() => {
              analyticsHelper(label, 'block_selection');
              // This has to come before the conversion: convertBlock carries the selection over
              // into the new block, where the next key would replace a text that was still
              // selected.
              leaveSelected();
              // Kept to see whether the conversion did anything. If it was refused, or the present
              // kind was chosen again, the document is the same object and the focus has to be
              // given back, even for code.
              const before = getEditorInstance()?.view.state.doc;
              if (name !== nodeTypeName) callbacks.convert?.(name);
              // New code takes the focus by itself.
              if (name !== 'codeblock' || getEditorInstance()?.view.state.doc === before) goOnInBlock();
            })}
          >
            <Icon icon={textKindOf(name).icon} />
            <span className={classes.label}>{tip}</span>
            {name === nodeTypeName && <Icon icon={commonIcons.check} size={16} className={classes.tick} />}
          </button>
        ))}
        {menus?.length > 0 && <hr className={classes.divider} />}
        {!hideCopy && (
          <button type="button" role="menuitem" className={classes.item} onClick={run(callbacks.copy)}>
            <Icon icon={commonIcons.copy} />
            <span className={classes.label}>{kordoL10n.t('convert menu copy')}</span>
          </button>
        )}
        {hasComments && (
          <button type="button" role="menuitem" className={classes.item} onClick={run(callbacks.comment)}>
            <Icon icon={editorIcons.comment} />
            <span className={classes.label}>{kordoL10n.t('convert menu comment')}</span>
          </button>
        )}
        <button
          type="button"
          role="menuitem"
          className={classes.item}
          onClick={run(() => {
            // Who undoes this writes on in the block, not over it.
            leaveSelected();
            callbacks.del?.();
          })}
        >
          <Icon icon={commonIcons.trash} />
          <span className={classes.label}>{kordoL10n.t('convert menu del')}</span>
        </button>
      </div>
    </FloatingPanel>
  );
}

/** What can be done with the block whose handle was clicked: another kind, a copy, away with it. */
export function ConvertMenu() {
  const menu = useStoreValue(menuOf);
  // The key holds the position, so a menu that opens elsewhere while one is shown is mounted anew,
  // and the effect that sets the first focus runs again.
  return menu.show ? <OpenMenu key={`${menu.pos.left}-${menu.pos.top}`} {...menu} /> : null;
}
