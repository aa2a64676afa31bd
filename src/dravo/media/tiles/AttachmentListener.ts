/*
 * Turns mouse events on file tiles into notifications for the host or events of the editor. A
 * click passes the checks on the tile's state first, then becomes a point measured from the tile's
 * corner, and the client decides which method reads that point. The symbols are painted into the
 * tile's picture, so their places here have to agree with the places where the tile modules draw
 * them. Double clicks, presses on PDFs and window resizes take short paths of their own.
 */
import { notePoint, noteRect } from '../../base/dom/zoom';
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { takeEvent } from '../../base/field/takeEvent';
import { pageCommands } from '../../base/host/pageCommands';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { linkData } from '../resources/linkData';
import {
  fileNameFor,
  filesizeFor,
  hashFor,
  isDefaultContextButton,
  isFileUI,
  isOverflowContextButton,
  isPdf,
  isResource,
  mimeTypeFor,
  referenceFor,
  urlFor,
} from '../resources/resource';
import { enable } from './audioToText';
import { isAudio, supportAnnotate } from './fileKinds';
import { touchTileWidth } from './touchTile';

interface Point {
  x: number;
  y: number;
}

/**
 * Nobody waits for the host's answer, so the click handlers can return their result at once.
 */
const notify = (name: string, info?: object) => pageCommands().notifyAsync(name, info);

const aiFile = (tile: Element) => ({
  hash: hashFor(tile),
  filesize: filesizeFor(tile),
  mime: mimeTypeFor(tile),
  url: urlFor(tile),
  filename: fileNameFor(tile),
});

/** The symbols of the wide tile, from left to right, and what a click on each does. */
const wideZones: [from: number, to: number, act: (tile: Element, editor: Editor) => void][] = [
  [
    187,
    210,
    tile => {
      const url = urlFor(tile);
      // For a file that can't be drawn on, the click ends here with no effect; it doesn't fall
      // through to another zone.
      if (supportAnnotate(mimeTypeFor(tile) ?? '', fileNameFor(tile) ?? ''))
        notify('annotate', { src: url, url, reference: referenceFor(tile) });
    },
  ],
  [
    210,
    245,
    tile => {
      const filename = fileNameFor(tile);
      const { hash, mime, url } = aiFile(tile);
      // The name alone decides, so a recording whose name has no audio extension is previewed
      // instead of played.
      const name = isAudio(filename) ? 'playAudio' : 'previewResource';
      notify(name, { filename, url, mime, hash, reference: referenceFor(tile) });
    },
  ],
  [245, 274, tile => notify('openLink', linkData(tile, 'open'))],
  [
    295,
    305,
    (tile, { config }) =>
      config.clientEnabled ? notify('aiFile', aiFile(tile)) : notify('aiClientDisabled'),
  ],
];

/** Opens files, or does what the symbol does that was clicked on their tile. */
export class AttachmentListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.AttachmentListener');
  }

  /** A business account loads its files only when asked. */
  private isHeldBack(tile: HTMLElement, ...states: string[]): boolean {
    const { client, user } = this.editor!.config;
    // The flag may come as a boolean or as a string, and String() makes both comparable. A tile
    // without a state counts as '', which matches none of the states asked for here.
    const isBusinessDesktop = String(user.isBusiness) === 'true' && ['mac', 'win'].includes(client);
    return isBusinessDesktop && states.includes(tile.dataset.state ?? '');
  }

  override handleClick(event: MouseEvent): boolean {
    const tile = event.target as HTMLElement;
    const editor = this.editor!;
    if (!isFileUI(tile)) return false;
    // These checks come before any measuring: a loading tile ignores the click wherever it lands,
    // and an unloaded one asks for its file, handing over a copy of its data attributes.
    if (this.isHeldBack(tile, 'loading')) return false;
    if (this.isHeldBack(tile, 'unloaded')) {
      editor.dispatchEvent(EventType.RESOURCE_RELOADCLICK, { props: { ...tile.dataset } });
      return true;
    }
    const { left, top, width } = noteRect(tile);
    const { x, y } = notePoint(event);
    // Corner and click both pass through the zoom helpers before they are subtracted. With the
    // corner at 40 and the click at 255, x is 215.
    const point = { x: x - left, y: y - top };
    // Android is handled before the setting below is read, so touches work whatever
    // openLinkNotifications says.
    if (editor.config.client === 'android') {
      this.openByTouch(tile, point, width);
      return takeEvent(event);
    }
    if (!editor.config.resourceConfig.openLinkNotifications) return false;
    this.open(tile, point, width);
    return true;
  }

  private open(tile: HTMLElement, { x, y }: Point, width: number): void {
    const editor = this.editor!;
    const { client, helpMeReadEnabled } = editor.config;
    if (client === 'mac') {
      // The zones are measured on a tile 320 wide and stretch with it. At a width of 480 the scale
      // is 1.5, so the zone from 210 to 245 reaches from 315 to 367.5. The height isn't scaled.
      const scale = width / 320;
      // The limits themselves belong to no zone, and neither does the gap from 274 to 295; a click
      // there finds nothing and does nothing.
      const zone = wideZones.find(([from, to]) => x > from * scale && x < to * scale);
      if (y > 20 && y < 40) zone?.[2](tile, editor);
    } else if (client === 'ios' && helpMeReadEnabled && x > 100 && y < 30) notify('aiFile', aiFile(tile));
    else
      editor.dispatchEvent(EventType.LINK_CLICK, {
        target: tile,
        data: linkData(tile, this.actionAt(tile, { x, y })),
      });
  }

  private actionAt(tile: HTMLElement, { x, y }: Point): string {
    // The buttons are told by the element that was hit, so they win over the position. The corner
    // of 36 holds the symbol that compactTile draws from 8 to 28, and both places ask the same
    // enable().
    if (isDefaultContextButton(tile)) return 'generic-default';
    if (isOverflowContextButton(tile)) return 'generic-context';
    const isInCorner = x > 0 && x < 36 && y > 0 && y < 36;
    return isInCorner && enable(fileNameFor(tile), this.editor!) ? 'audioToText' : 'open';
  }

  private openByTouch(tile: HTMLElement, { x, y }: Point, width: number): void {
    const editor = this.editor!;
    const scale = width / touchTileWidth;
    // The strip at the right edge keeps its 22 pixels at any width, while the AI area scales. On a
    // tile 320 wide it starts beyond 298, just before the symbol drawn at 300; on one 640 wide the
    // AI area runs from 450 to 520.
    if (width - x < 22 && y <= 55) {
      const { href = null } = tile.dataset;
      notify('showOptions', { href, hash: hashFor(tile), reference: referenceFor(tile), module: 'resource' });
    } else if (editor.config.helpMeReadEnabled && x > 225 * scale && x < 260 * scale)
      notify('aiFile', aiFile(tile));
    else editor.dispatchEvent(EventType.LINK_CLICK, { target: tile, data: linkData(tile, 'open') });
  }

  override handleDoubleClick(event: MouseEvent): boolean {
    const tile = event.target as HTMLElement;
    const { client, isWKWebview } = this.editor!.config;
    if ((client === 'mac' && !isWKWebview) || !isFileUI(tile)) return false;
    // Unlike a single click, a double click does nothing on an unloaded tile, not even ask for the
    // file.
    if (this.isHeldBack(tile, 'loading', 'unloaded')) return false;
    const src = isWKWebview ? urlFor(tile) : (tile as HTMLImageElement).src;
    this.editor!.dispatchEvent(EventType.RESOURCE_DOUBLECLICK, { src, reference: referenceFor(tile) });
    return true;
  }

  override handleMouseDown({ target }: MouseEvent): void {
    if (isResource(target as Node) && isPdf(target as Element)) this.editor!.field.blur();
  }

  override handleWindowResize(): void {
    // A height in pixels doesn't follow the window, so on this client it is written anew at each
    // resize.
    if (this.editor!.config.client !== 'win') return;
    for (const slug of this.editor!.field.querySelectorAll<HTMLElement>('object.vq-media-pdf'))
      slug.style.height = `${window.innerHeight}px`;
  }
}
