/*
 * Draws a callout as a coloured box around its content, with a hover menu on desktops and a tap
 * icon on phones. Mouse events set enterCallout and renderComponents passes it to the menu, which
 * reports through hoverMenuIsShow whether its colours are open. That answer decides if leaving
 * takes effect at once or after a delay. The menu is first rendered when the pointer comes; from
 * then on draw renders it again too.
 */
import type { ViewMutationRecord } from 'prosemirror-view';
import { platform } from '../base/config/platform';
import { noteLives } from '../base/editor/noteLives';
import { editorStore } from '../base/store/editorStore';
import { BoxView } from '../base/views/BoxView';
import type { BlockPlace } from '../base/views/blockActions';
import { LazyRoot } from '../base/views/LazyRoot';
import { lateComponent } from '../base/views/lateComponent';
import { fixedElement, makeElement } from '../base/views/makeElement';
import { calloutColorOf } from './calloutColors';

const CalloutHoverMenu = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './CalloutHoverMenu')).CalloutHoverMenu,
);

const shape = 'roundedRectangleShape';

const cornerMark =
  '<svg viewBox="0 0 13 14" aria-hidden="true"><path d="M1 14V4a3 3 0 0 1 3-3h9" fill="none" stroke="currentColor" stroke-width="2"/></svg>';

const moreIcon =
  '<svg viewBox="0 0 32 32" aria-hidden="true" fill="currentColor"><circle cx="10" cy="16" r="1.7"/><circle cx="16" cy="16" r="1.7"/><circle cx="22" cy="16" r="1.7"/></svg>';

/** How far a finger moves that taps. */
const tapReach = 10;

const isDark = () => !!editorStore.getState().client.darkmode;

export class CalloutView extends BoxView {
  private readonly box = makeElement('div');
  private readonly menuHolder = makeElement('div', 'calloutMenu');
  /** Made when the pointer first comes. */
  private readonly menu = new LazyRoot(this.menuHolder);
  private enterCallout = false;
  private hoverMenuIsShow = false;
  private delayTimer?: ReturnType<typeof setTimeout>;

  constructor(...place: ConstructorParameters<typeof BoxView>) {
    // The fields of this class are set only once super returns, so draw must not run within it:
    // box would be undefined.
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
    const { current } = calloutColorOf(this.node.attrs.bgColorId, false);
    const className = `calloutBox ${shape} ${current.id}`;
    if (this.box.className !== className) this.box.className = className;
    // Before the first hover there is no menu to renew, and drawing must not make one.
    if (this.menu.isMounted) this.renderComponents();
    return super.draw();
  }

  override selectNode(): void {
    if (this.view.editable) super.selectNode();
  }

  override ignoreMutation(record: ViewMutationRecord): boolean {
    return super.ignoreMutation(record) || this.components.contains(record.target);
  }

  override destroy(): void {
    // Otherwise leave would render into a menu already destroyed.
    clearTimeout(this.delayTimer);
    this.menu.destroy();
    super.destroy();
  }

  /**
   * getPos is handed on as a function, so an action can ask for the position anew after the text
   * before the callout has changed.
   */
  private get place(): BlockPlace {
    return { view: this.view, getPos: this.getPos };
  }

  private readonly onMouseEnter = () => {
    if (this.enterCallout || !this.view.editable) return;
    this.enterCallout = true;
    this.renderComponents();
  };

  private readonly onMouseLeave = ({ clientX, clientY, relatedTarget }: MouseEvent) => {
    // No relatedTarget means that the pointer went to no other element, as when it leaves the
    // window. If the box is still under the pointer, it has not been left.
    if (!relatedTarget || this.delayTimer || this.box.contains(document.elementFromPoint(clientX, clientY)))
      return;
    // The way to an open list of colours may lead outside.
    if (this.hoverMenuIsShow) this.delayTimer = setTimeout(this.leave, 400);
    else this.leave();
  };

  private readonly leave = () => {
    // A set timer holds back onMouseLeave, so it is cleared for the next visit.
    this.delayTimer = undefined;
    this.enterCallout = false;
    this.renderComponents();
  };

  private addMobileIcon(): void {
    const icon = fixedElement('div', 'mobileOperateIcon');
    icon.innerHTML = moreIcon;
    let start = { x: 0, y: 0 };
    icon.addEventListener('pointerdown', ({ x, y }) => {
      start = { x, y };
    });
    // From (100, 100) to (104, 103) is a distance of 5 and counts as a tap; to (100, 112) is 12
    // and does not.
    icon.addEventListener('pointerup', ({ x, y }) => {
      // A finger that has scrolled the note from here on ends like one that taps.
      if (Math.hypot(x - start.x, y - start.y) > tapReach) return;
      const menu = import(/* webpackChunkName: 'components' */ './calloutMobileMenu');
      void noteLives.current
        .inTime(menu)
        .then(({ openCalloutMobileMenu }) => openCalloutMobileMenu(this.place, isDark()));
    });
    this.box.append(icon);
  }

  private renderComponents(): void {
    const pos = this.getPos();
    // ProseMirror may give no position for a view that is no longer in the document.
    if (pos === undefined) return;
    // In a note that is not editable this renders false, which leaves the holder empty.
    this.menu.render(
      this.view.editable && (
        <CalloutHoverMenu
          place={this.place}
          node={this.node}
          pos={this.view.state.doc.resolve(pos)}
          box={this.box}
          selected={this.selected}
          isDark={isDark()}
          enterCallout={this.enterCallout}
          changeHoverMenuIsShow={isShown => {
            this.hoverMenuIsShow = isShown;
          }}
        />
      ),
    );
  }
}
