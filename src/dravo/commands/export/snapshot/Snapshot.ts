/*
 * Copies the header and the note block by block, groups the copies into pages and turns each page
 * into a PNG for the host. execCommand does the measuring and copying at once and returns true
 * when drawing has begun, not when it is done. The drawing goes on asynchronously and reuses one
 * wrapper with two empty shells, so pages have to be drawn strictly one after another.
 */
import { elementToPng } from '../../../../common/snapshot/elementToPng';
import { pageCommands } from '../../../base/host/pageCommands';
import { SingleCommand } from '../../../base/plugins/SingleCommand';
import { fitTables } from './fitTables';
import { pagination } from './pagination';
import './snapshot.css';

/** Stands around the blocks of a page as the live element does around all. */
function emptyCopy(element: HTMLElement): HTMLElement {
  const copy = element.cloneNode(false) as HTMLElement;
  copy.removeAttribute('contenteditable');
  // The wrapper is positioned absolutely and would shrink to its content, so the copy gets the
  // live width as a fixed one.
  copy.style.width = getComputedStyle(element).width;
  return copy;
}

/** Draws the note into pictures, and hands them to the host one by one. */
export class Snapshot extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Snapshot', 'snapshot');
  }

  override execCommand(): boolean {
    const wrapper = document.createElement('div');
    wrapper.id = '__snapshotWrapper__';
    Object.assign(wrapper.style, { position: 'absolute', left: '0' });
    try {
      const note = this.editor!.surface;
      // The header must be on the page before this command runs: without it emptyCopy throws on
      // null, and the command returns false.
      const header = document.querySelector<HTMLElement>('vq-noteheader')!;
      const copies = { header: emptyCopy(header), note: emptyCopy(note) };
      copies.note.id = 'vq-note_cloned';
      // The shell is drawn once for each page, so the note's own padding and least height would
      // add blank room to every picture.
      Object.assign(copies.note.style, { paddingTop: '0', paddingBottom: '0', minHeight: '0' });
      document.body.append(wrapper);
      wrapper.append(copies.header, copies.note);
      // The live blocks are measured here, but the pages hold copies, so the plugins and the
      // drawing below leave the note's own blocks alone.
      const pages = pagination([...header.children, ...note.children] as HTMLElement[]);
      for (const block of pages.flat()) this.editor!.plugins.drawIntoCopy(block);
      void this.draw(pages, wrapper, copies, note.offsetWidth || note.clientWidth);
      return true;
    } catch (error) {
      this.log.severe('snapshot failed', error);
      wrapper.remove();
      return false;
    }
  }

  private async draw(
    pages: HTMLElement[][],
    wrapper: HTMLElement,
    { header, note }: Record<'header' | 'note', HTMLElement>,
    width: number,
  ): Promise<void> {
    const { life } = this.editor!;
    // The host would take a later picture for the next note's.
    const tell = life.guard((info: object) => pageCommands().notifyAsync('snapshotData', info));
    const untie = life.onEnd(() => wrapper.remove());
    try {
      for (const [at, page] of pages.entries()) {
        // The editor may have ended during the awaits of the page before.
        if (life.isOver) return;
        // A page can mix title and note blocks. The class name tells them apart, so the class that
        // NoteHeader gives its content must keep "noteHeader" in it.
        const isTitle = (block: Element) => block.className.includes('noteHeader');
        header.replaceChildren(...page.filter(isTitle));
        note.replaceChildren(...page.filter(block => !isTitle(block)));
        // Pictures come first, since their size can change the layout that fitTables and the
        // height below measure.
        await this.loadPictures(note);
        fitTables(note);
        const height = Math.max(1, Math.ceil(wrapper.getBoundingClientRect().height));
        const background = getComputedStyle(document.body).backgroundColor;
        const data = await elementToPng(wrapper, { width, height, background });
        // The index counts from 1: three pages are sent as 1, 2 and 3 of 3. After a failure the
        // remaining pages are not drawn, though earlier ones have already been sent.
        tell({ success: true, data, pageTotal: pages.length, pageIndex: at + 1 });
      }
    } catch (error) {
      this.log.severe('a page of the snapshot failed', error);
      tell({ success: false });
    } finally {
      untie();
      wrapper.remove();
    }
  }

  /** The host serves the note's pictures to scripts under the page's own address. */
  private async loadPictures(note: Element): Promise<void> {
    for (const image of note.querySelectorAll<HTMLImageElement>('.vq-media-image')) {
      // The attribute is read as written; the src property would give a resolved address, and the
      // prefix test would miss.
      const source = image.getAttribute('src') ?? '';
      if (source.startsWith('vq-resource')) image.src = `${location.origin}/snapshotres/${source}`;
    }
    const pictures = [...note.querySelectorAll('img[src]')] as HTMLImageElement[];
    const isThere = Promise.allSettled(pictures.map(picture => picture.decode()));
    // A broken picture doesn't reject, and a slow one holds the page up for three seconds at most.
    await Promise.race([isThere, new Promise(resolve => setTimeout(resolve, 3000))]);
  }
}
