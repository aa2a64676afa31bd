/*
 * Draws a callout as a box around its editable content and gives it a menu of colours, copy,
 * delete and comments. The constructor builds the DOM once; after that, draw() only brings the
 * box's class in line with the node's colour attribute. With a mouse, entering and leaving the box
 * set flags, and renderComponents turns flags, node and selection into the menu's React tree. On
 * phones no mouse listeners are tied, and an icon opens a separate menu instead. What is chosen
 * goes through the callout actions, which change the document by transactions.
 */
import type { ViewMutationRecord } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { copyByPlatform } from '../../base/page/browsers';
import { editorStore } from '../../base/store/editorStore';
import { BoxView } from '../../base/views/BoxView';
import type { BlockPlace } from '../../base/views/blockActions';
import { LazyRoot } from '../../base/views/LazyRoot';
import { fixedElement, makeElement } from '../../base/views/makeElement';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { CalloutColorMenu } from './CalloutColorMenu';
import { colorCallout, copyCallout, deleteCallout } from './calloutActions';
import { calloutColorOf } from './calloutColors';
import { openCalloutMobileMenu } from './calloutMobileMenu';

const shape = 'roundedRectangleShape';

/**
 * Both brackets get this same drawing. Its stroke is currentColor, so CSS colours it through the
 * text colour of the bracket's element.
 */
const cornerMark =
  '<svg viewBox="0 0 13 14" aria-hidden="true"><path d="M1 14V4a3 3 0 0 1 3-3h9" fill="none" stroke="currentColor" stroke-width="2"/></svg>';

const moreIcon =
  '<svg viewBox="0 0 32 32" aria-hidden="true" fill="currentColor"><circle cx="10" cy="16" r="1.7"/><circle cx="16" cy="16" r="1.7"/><circle cx="22" cy="16" r="1.7"/></svg>';

/**
 * Read anew at each call, so a menu drawn or opened later goes by the mode of that moment.
 */
const isDark = () => !!editorStore.getState().client.darkmode;

export class CalloutView extends BoxView {
  private readonly box = makeElement('div');
  private readonly menuHolder = makeElement('div', 'calloutMenu');
  /** Made when the pointer first comes. */
  private readonly menu = new LazyRoot(this.menuHolder);
  private enterCallout = false;
  /**
   * Set by the colour menu while its list is open. It is no React state: changing it draws
   * nothing, and only the next mouseleave reads it.
   */
  private hoverMenuIsShow = false;
  /**
   * Also tells that a leave is pending: while it is set, further mouseleave events are ignored.
   */
  private delayTimer?: ReturnType<typeof setTimeout>;

  constructor(...place: ConstructorParameters<typeof BoxView>) {
    super(...place);
    this.outline = { borderRadius: 15 };
    this.contentDOM.className = 'calloutContent';
    this.components.className = 'calloutComponentWarp';
    this.presenceHolder.className = 'calloutPresence';
    this.components.append(this.menuHolder);
    const marks = ['leftBrackets', 'rightBrackets'].map(name => fixedElement('div', name));
    for (const mark of marks) mark.innerHTML = cornerMark;
    this.box.append(this.components, this.contentDOM, ...marks);
    this.dom.append(this.box);
    if (platform.getIsMobile()) this.addMobileIcon();
    else {
      this.box.addEventListener('mouseenter', this.onMouseEnter);
      this.box.addEventListener('mouseleave', this.onMouseLeave);
    }
  }

  override draw(): this {
    // Only the colour's id is used here, as a class name.
    const { current } = calloutColorOf(this.node.attrs.bgColorId, false);
    const className = `calloutBox ${shape} ${current.id}`;
    if (this.box.className !== className) this.box.className = className;
    // An unmounted menu stays so: redrawing a callout that the pointer has never entered costs no
    // React root.
    if (this.menu.isMounted) this.renderComponents();
    return super.draw();
  }

  override selectNode(): void {
    // In a read-only note the box doesn't take on the look of a selected block.
    if (this.view.editable) super.selectNode();
  }

  override ignoreMutation(record: ViewMutationRecord): boolean {
    // React changes the menu's DOM by itself. ProseMirror would otherwise take that for an edit of
    // the note and read or draw the block again.
    return super.ignoreMutation(record) || this.components.contains(record.target);
  }

  override destroy(): void {
    // A pending leave would otherwise still fire and render into the root that is destroyed next.
    clearTimeout(this.delayTimer);
    this.menu.destroy();
    super.destroy();
  }

  private get place(): BlockPlace {
    // Hands on getPos itself, not a number: the block may have moved by the time an action asks
    // where it is.
    return { view: this.view, getPos: this.getPos };
  }

  private readonly onMouseEnter = () => {
    if (this.enterCallout || !this.view.editable) return;
    this.enterCallout = true;
    this.renderComponents();
  };

  private readonly onMouseLeave = ({ clientX, clientY, relatedTarget }: MouseEvent) => {
    // Without a relatedTarget the pointer went to no other element, as when it leaves the window.
    // The second look at the coordinates catches leaves that are reported though the box, or
    // something in it, is still under the pointer.
    if (!relatedTarget || this.delayTimer || this.box.contains(document.elementFromPoint(clientX, clientY)))
      return;
    // The way to an open list of colours may lead outside.
    if (this.hoverMenuIsShow) this.delayTimer = setTimeout(this.leave, 400);
    else this.leave();
  };

  /**
   * An arrow function, since setTimeout calls it without the view as its receiver. Clearing
   * delayTimer first lets the next mouseleave count again.
   */
  private readonly leave = () => {
    this.delayTimer = undefined;
    this.enterCallout = false;
    this.renderComponents();
  };

  private addMobileIcon(): void {
    const icon = fixedElement('div', 'mobileOperateIcon');
    icon.innerHTML = moreIcon;
    icon.addEventListener('touchend', event => {
      // Keeps the tap from touch listeners further up, which would take it for one on the text.
      event.stopPropagation();
      openCalloutMobileMenu(this.place, isDark());
    });
    this.box.append(icon);
  }

  private getHoverMenuItems(): HoverMenuItem[] {
    const { view, node, place } = this;
    const { colors, current } = calloutColorOf(node.attrs.bgColorId, isDark());
    const choose = (id: string, label: (typeof colors)[number]['label']) => {
      // The colour that is already set makes no transaction, and so no undo step.
      if (id === current.id) return;
      colorCallout(place, { id, label });
      view.focus();
    };
    return [
      {
        id: 'colorSet',
        component: (
          <CalloutColorMenu
            selectedId={current.id}
            subMenu={colors.map(color => ({ ...color, action: () => choose(color.id, color.label) }))}
            label={kordoL10n.t('Callout Background')}
            changeHoverMenuIsShow={isShown => {
              this.hoverMenuIsShow = isShown;
            }}
            enterCallout={this.enterCallout}
          />
        ),
      },
      {
        id: 'copy',
        tip: kordoL10n.t('convert menu copy'),
        icon: hoverMenuIcons.copy,
        action: () => copyCallout(place, copyByPlatform),
      },
      {
        id: 'del',
        tip: kordoL10n.t('convert menu del'),
        icon: hoverMenuIcons.del,
        action() {
          deleteCallout(place);
          view.focus();
        },
      },
      ...commentMenuItem(place),
    ];
  }

  private renderComponents(): void {
    const pos = this.getPos();
    // Without a position the block is no longer in the document, and there is nothing to resolve
    // for the menu.
    if (pos === undefined) return;
    // After the pointer has left, the menu stays mounted and only loses isActive. In a read-only
    // note, false is rendered in its place, which empties the root.
    const className = `calloutHoverMenuWrap ${this.enterCallout ? 'isActive' : ''}`;
    this.menu.render(
      this.view.editable && (
        <HoverMenu
          menus={this.getHoverMenuItems()}
          pos={this.view.state.doc.resolve(pos)}
          el={this.box}
          selected={this.selected}
          className={className}
        />
      ),
    );
  }
}
