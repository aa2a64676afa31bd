import { inertDocument } from '../../../common/dom/inertDocument';
import { toDataUrl as readPicture } from '../../../common/snapshot/dataUrls';
import { markupToPng } from '../../../common/snapshot/elementToPng';
import { iconSprite } from '../../../common/ui/icons/iconSprite';
import { displayMarkup, opacityOf } from '../../base/richText/displayMarkup';
import { ROOT_NODE_CLASSNAME, SELECTED_NODE_CLASSNAME } from '../constants';
import { treeContainer } from '../nodeElements';
import { appStore, openEditor } from '../store/appStore';
import themeRules from '../theme.css?inline';
import rowRules from '../views/rows.css?inline';
import { layOutAll } from './layOutAll';

const margin = 20;
const controls = '[data-outline-chrome], .outline__folding-icon';
const passingMarks = [SELECTED_NODE_CLASSNAME, 'dragging', 'outline__item--menu'];

/** What is out of sight has no sizes until it is laid out. */
function sizeOf(root: HTMLElement): { width: number; height: number } {
  const end = layOutAll();
  const size = { width: root.offsetWidth + 2 * margin, height: root.offsetHeight + 2 * margin };
  end();
  return size;
}

/** The rows without what only the editing has put there. */
function copyRows(root: HTMLElement): HTMLElement {
  const copy = inertDocument.importNode(root, true);
  const field = copy.querySelector<HTMLElement>('#outline__textarea');
  if (field) {
    const { html = '' } = openEditor()?.serializing() ?? {};
    field.className = 'outline__text';
    field.removeAttribute('id');
    field.style.opacity = opacityOf(html) ?? '';
    field.innerHTML = displayMarkup(html);
  }
  for (const control of copy.querySelectorAll(controls)) control.remove();
  for (const marked of [copy, ...copy.querySelectorAll(passingMarks.map(name => `.${name}`).join())])
    marked.classList.remove(...passingMarks);
  return copy;
}

/** A drawing may load nothing: the images become part of the copy. Answers whether all could be read. */
async function takeImagesIn(root: HTMLElement, copy: HTMLElement): Promise<boolean> {
  const shown = root.querySelectorAll<HTMLImageElement>('img[data-hash]');
  const read = await Promise.all(
    [...copy.querySelectorAll<HTMLImageElement>('img[data-hash]')].map(async (image, i) => {
      const { thumbnail } = image.dataset;
      const data =
        (await readPicture(shown[i].src, shown[i])) ?? (thumbnail && (await readPicture(thumbnail)));
      if (data) image.setAttribute('src', data);
      else image.removeAttribute('src');
      // One that the page doesn't show either isn't missed.
      return Boolean(data) || shown[i].naturalWidth === 0;
    }),
  );
  return read.every(Boolean);
}

interface PictureOptions {
  /** For an export: fails rather than leave an image out, or shrink the rows until nobody can read them. */
  isWhole?: boolean;
}

/**
 * The shown outline as the address of a PNG picture; empty while none is shown. The rows take their own
 * style sheet along: reading the computed style of each element would take seconds in a long outline.
 */
export async function toDataUrl({ isWhole }: PictureOptions = {}): Promise<string> {
  const root = treeContainer()?.querySelector<HTMLElement>(`.${ROOT_NODE_CLASSNAME}`);
  const app = root?.closest('.outline__app');
  if (!root || !app) return '';
  const page = inertDocument.createElement('div');
  page.className = app.className;
  page.dataset.outlineTheme = appStore.getState().theme;
  Object.assign(page.style, { padding: `${margin}px`, fontFamily: getComputedStyle(app).fontFamily });
  const rows = copyRows(root);
  const size = sizeOf(root);
  page.append(inertDocument.importNode(iconSprite(), true), rows);
  const background = getComputedStyle(document.body).backgroundColor;
  if (!(await takeImagesIn(root, rows)) && isWhole) throw new Error('an image may be shown, but not read');
  const markup = new XMLSerializer().serializeToString(page);
  return markupToPng(markup, themeRules + rowRules, { ...size, background, isWhole });
}
