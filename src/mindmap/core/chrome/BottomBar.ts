/*
 * Puts a bar in the page body whose buttons hand their work to the tree layout or to the browser's
 * full-screen API. The zoom buttons don't touch the percentage themselves: it is written once at
 * construction, and after that whenever showScale is called with the new scale. The full-screen
 * button follows the document's own event instead.
 */
import { element, iconButton, iconElement } from '../../base/ui/element';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { i18n } from '../i18n';
import type { TreeLayout } from '../TreeLayout';

const id = 'mindmap__zentova-bottom-bar';

/** The desktop's view controls: how many nodes there are, full screen, and zoom. */
export class MindmapBottomBar {
  private readonly value = element('button', {
    type: 'button',
    id: `${id}-zoom-value`,
    title: i18n.getString('Toolbar.zoomDefault'),
  });

  constructor(
    private readonly layout: TreeLayout,
    readonly: boolean,
  ) {
    const { configs, platform } = layout;
    const bar = element('div', { id });
    if (!configs.showScale) bar.append(element('div', { id: `${id}-node-counter`, class: 'mindmap__count' }));
    if (platform === 'zentova' && !readonly) bar.append(this.generateFullscreen());
    bar.append(this.generateZoomScale());
    document.body.append(bar);
    this.showScale(layout.scale);
  }

  private generateZoomScale(): HTMLElement {
    const { layout, value } = this;
    // Wraps the zoom actions: the click goes no further up the page, and the image toolbar is
    // removed before the scale changes.
    const press = (run: () => void) => (event: Event) => {
      event.stopPropagation();
      layout.template.removeDesktopImageToolbar();
      run();
    };
    const button = (name: string, icon: typeof mindMapIcons.plus, run: () => void) =>
      iconButton(icon, i18n.getString(`Toolbar.${name}`), { id: `${id}-${name}` }, press(run));
    value.addEventListener(
      'click',
      press(() => layout.zoomReset()),
    );
    return element(
      'div',
      { id: `${id}-zoom-scale` },
      button('zoomout', mindMapIcons.minus, () => layout.zoomOut()),
      value,
      button('zoomin', mindMapIcons.plus, () => layout.zoomIn()),
    );
  }

  private generateFullscreen(): HTMLElement {
    const button = iconButton(mindMapIcons.fullscreen, '', { id: `${id}-fullscreen` }, event => {
      event.stopPropagation();
      if (!document.fullscreenEnabled) return;
      this.layout.dispatch('requestScreenfullChange');
      if (document.fullscreenElement) document.exitFullscreen();
      else document.documentElement.requestFullscreen();
    });
    // Runs once at the start and then on the browser's event, not on the click, so the label and
    // icon also follow when full screen ends by Escape or a request is refused.
    const show = () => {
      const isFull = Boolean(document.fullscreenElement);
      button.title = isFull ? '退出全屏编辑' : '全屏编辑';
      button.setAttribute('aria-label', button.title);
      button.replaceChildren(iconElement(isFull ? mindMapIcons.leaveFullscreen : mindMapIcons.fullscreen));
    };
    show();
    this.layout.life.listen(document, 'fullscreenchange', show);
    return button;
  }

  showScale(scale: number): void {
    // The scale is a factor, shown in whole percent: 0.756 gives 75.6 and appears as 76%.
    this.value.textContent = `${(scale * 100).toFixed(0)}%`;
  }
}
