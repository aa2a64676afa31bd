import { getLogger } from '../../../common/log/loggers';
import { type BlockPiece, copyPiece } from '../../../common/snapshot/blockPieces';
import { elementToPng } from '../../../common/snapshot/elementToPng';
import { localStore } from '../../../common/storage/localStore';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { pagination } from './pagination';

const log = getLogger('snapshot');

interface SnapshotSource {
  header: HTMLElement | null;
  note: HTMLElement;
}

/** A copy that stands for the element around a page's blocks, as wide as that is. */
function emptyCopy(element: HTMLElement): HTMLElement {
  const copy = element.cloneNode(false) as HTMLElement;
  copy.id = `${element.id}_cloned`;
  copy.removeAttribute('contenteditable');
  // An empty header shows it on each page; the title itself is on the first.
  copy.removeAttribute('data-title');
  Object.assign(copy.style, {
    width: getComputedStyle(element).width,
    minHeight: '0',
    paddingTop: '0',
    paddingBottom: '0',
  });
  return copy;
}

/** The host serves the note's pictures to us under the page's own address. */
function replaceImageUrl(wrapper: Element): void {
  for (const image of wrapper.querySelectorAll<HTMLImageElement>('img.vq-media-image__image')) {
    const source = image.getAttribute('src') ?? '';
    if (source.startsWith('vq-resource')) image.src = `${location.origin}/snapshotres/${source}`;
  }
}

class SnapshotWrapper {
  private readonly given = document.getElementById('snapshotWrapper');
  private readonly element = this.given ?? document.createElement('div');
  private readonly header: HTMLElement | null;
  private readonly note: HTMLElement;

  constructor(source: SnapshotSource) {
    this.header = source.header && emptyCopy(source.header);
    this.note = emptyCopy(source.note);
    if (!this.given) {
      this.element.id = '__snapshotWrapper__';
      document.body.append(this.element);
    }
    this.element.replaceChildren(...[this.header, this.note].filter(part => part !== null));
  }

  /** Shows the copies of one page's blocks. */
  fill(page: readonly BlockPiece[]): void {
    this.header?.replaceChildren();
    this.note.replaceChildren();
    for (const piece of page) {
      const isTitle = this.header && piece.element.closest('vq-noteheader') !== null;
      (isTitle ? this.header! : this.note).append(copyPiece(piece));
    }
    replaceImageUrl(this.note);
  }

  draw(width: number): Promise<string> {
    const { height } = this.element.getBoundingClientRect();
    const background = getComputedStyle(document.body).backgroundColor;
    return elementToPng(this.element, { width, height: Math.max(1, Math.ceil(height)), background });
  }

  remove(): void {
    this.element.remove();
  }
}

function offerDownload(data: string): void {
  if (localStore.getItem('env') !== 'dev') return;
  const link = document.createElement('a');
  Object.assign(link, { href: data, download: 'snapshot.png' });
  link.click();
}

/** Draws the note page by page; the host gets each as soon as it is done. */
export async function doSnapshot(source: SnapshotSource): Promise<boolean> {
  const life = noteLives.current;
  let wrapper: SnapshotWrapper | undefined;
  let pages: BlockPiece[][];
  try {
    pages = await pagination(source.header, source.note);
    wrapper = new SnapshotWrapper(source);
  } catch (error) {
    log.error('snapshot failed', error);
    wrapper?.remove();
    return false;
  }
  try {
    for (const [index, page] of pages.entries()) {
      wrapper.fill(page);
      const data = await wrapper.draw(source.note.offsetWidth || source.note.clientWidth);
      // The host would take it for a page of the next note.
      if (life.isOver) break;
      offerDownload(data);
      HostNotifier.send('snapshotData', {
        success: true,
        data,
        pageTotal: pages.length,
        pageIndex: index + 1,
      });
    }
  } catch (error) {
    log.error('snapshot page failed', error);
    HostNotifier.send('snapshotData', { success: false });
  } finally {
    wrapper.remove();
  }
  return true;
}
