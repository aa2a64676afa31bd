import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import { createRoot, type Root } from 'react-dom/client';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorStore } from '../../base/store/editorStore';
import { copyByPlatform } from '../../base/utils/browserUtils';
import { handledBlocks, isInBlockHandle, stopsHandleEvent } from '../../base/views/handledBlocks';
import { BlockPresence } from '../../base/widgets/chrome/BlockPresence';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { CalloutColorMenu } from './CalloutColorMenu';
import { type CalloutPlace, colorCallout, copyCallout, deleteCallout } from './calloutActions';
import { calloutColorOf } from './calloutColors';
import { openCalloutMobileMenu } from './calloutMobileMenu';

const shape = 'roundedRectangleShape';

const cornerMark =
  '<svg viewBox="0 0 13 14" aria-hidden="true"><path d="M1 14V4a3 3 0 0 1 3-3h9" fill="none" stroke="currentColor" stroke-width="2"/></svg>';

const element = (className: string, isFixed = false) => {
  const div = document.createElement('div');
  div.className = className;
  if (isFixed) div.contentEditable = 'false';
  return div;
};

const isDark = () => !!editorStore.getState().client.darkmode;

export class CalloutView implements NodeView {
  readonly dom = document.createElement('vq-callout');
  readonly contentDOM = element('calloutContent');
  private readonly box = element('');
  private readonly components = element('calloutComponentWarp', true);
  private readonly presenceHolder = element('calloutPresence');
  private readonly menuHolder = element('calloutMenu');
  private readonly presence = new BlockPresence(this.presenceHolder);
  /** Made when the pointer first comes. */
  private menu?: Root;
  private enterCallout = false;
  private isColorPopupOpen = false;
  private closing?: ReturnType<typeof setTimeout>;
  private selected = false;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    private decorations: readonly Decoration[],
  ) {
    this.dom.spellcheck = false;
    this.dom.className = 'kordo-block';
    this.components.append(this.presenceHolder, this.menuHolder);
    const marks = ['leftBrackets', 'rightBrackets'].map(name => element(name, true));
    for (const mark of marks) mark.innerHTML = cornerMark;
    this.box.append(this.components, this.contentDOM, ...marks);
    this.dom.append(this.box);
    if (platform.getIsMobile()) this.addMobileIcon();
    else {
      this.box.addEventListener('mouseenter', this.onMouseEnter);
      this.box.addEventListener('mouseleave', this.onMouseLeave);
    }
    handledBlocks.set(this.dom, this);
    this.draw();
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    if (node.type !== this.node.type) return false;
    this.node = node;
    this.decorations = decorations;
    this.draw();
    return true;
  }

  selectNode(): void {
    if (!this.view.editable) return;
    this.selected = true;
    this.dom.classList.add('selected');
    this.draw();
  }

  deselectNode(): void {
    this.selected = false;
    this.dom.classList.remove('selected');
    this.draw();
  }

  stopEvent(event: Event): boolean {
    return this.components.contains(event.target as globalThis.Node) || stopsHandleEvent(event);
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    if (type === 'selection')
      return isInBlockHandle(target as EventTarget) || this.components.contains(target);
    return !this.contentDOM.contains(target);
  }

  destroy(): void {
    clearTimeout(this.closing);
    this.presence.destroy();
    const { menu } = this;
    if (menu) setTimeout(() => menu.unmount());
  }

  private get place(): CalloutPlace {
    return { view: this.view, getPos: this.getPos };
  }

  private readonly onMouseEnter = () => {
    if (this.enterCallout || !this.view.editable) return;
    this.enterCallout = true;
    this.drawMenu();
  };

  private readonly onMouseLeave = ({ clientX, clientY, relatedTarget }: MouseEvent) => {
    if (!relatedTarget || this.closing || this.box.contains(document.elementFromPoint(clientX, clientY)))
      return;
    // The way to an open list of colours may lead outside.
    if (this.isColorPopupOpen) this.closing = setTimeout(this.leave, 400);
    else this.leave();
  };

  private readonly leave = () => {
    this.closing = undefined;
    this.enterCallout = false;
    this.drawMenu();
  };

  private addMobileIcon(): void {
    const icon = element('mobileOperateIcon', true);
    icon.addEventListener('touchend', event => {
      event.stopPropagation();
      openCalloutMobileMenu(this.place, isDark());
    });
    this.box.append(icon);
  }

  private draw(): void {
    const { node, decorations, selected } = this;
    const { current } = calloutColorOf(node.attrs.bgColorId, false);
    const className = `calloutBox ${shape} ${current.id}`;
    if (this.box.className !== className) this.box.className = className;
    this.presence.update({ node, decorations, selected, style: { borderRadius: 15 } });
    if (this.menu) this.drawMenu();
  }

  private menuItems(pos: number): HoverMenuItem[] {
    const { view, node, place } = this;
    const { colors, current } = calloutColorOf(node.attrs.bgColorId, isDark());
    const choose = (id: string, label: (typeof colors)[number]['label']) => {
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
              this.isColorPopupOpen = isShown;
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
      ...commentMenuItem(view, pos),
    ];
  }

  private drawMenu(): void {
    const pos = this.getPos();
    if (pos === undefined) return;
    this.menu ??= createRoot(this.menuHolder);
    const className = `calloutHoverMenuWrap ${this.enterCallout ? 'isActive' : ''}`;
    this.menu.render(
      this.view.editable && (
        <HoverMenu
          menus={this.menuItems(pos)}
          pos={this.view.state.doc.resolve(pos)}
          el={this.box}
          selected={this.selected}
          className={className}
        />
      ),
    );
  }
}
