import { inertDocument } from '../../../common/dom/inertDocument';
import { markupToPng } from '../../../common/snapshot/elementToPng';
import { iconSprite } from '../../../common/ui/icons/iconSprite';
import { displayMarkup, opacityOf } from '../../base/richText/displayMarkup';
import { takeImagesIn } from '../../base/takeImagesIn';
import { ROOT_NODE_CLASSNAME, SELECTED_NODE_CLASSNAME } from '../constants';
import { treeContainer } from '../nodeElements';
import { appStore, openEditor } from '../store/appStore';
import themeRules from '../theme.css?inline';
import rowRules from '../views/rows.css?inline';

const margin = 20;
const controls = '[data-outline-chrome], .outline__folding-icon';
const passingMarks = [SELECTED_NODE_CLASSNAME, 'dragging', 'outline__item--menu'];

/**
 * The size of the drawing. What is out of sight has none until it is laid out, and laid out in its own place it would
 * move the rows that one sees: a press meanwhile would find another one. So the drawing is laid out beside the page.
 */
function sizeOf(page: HTMLElement, rowsWidth: number): { width: number; height: number } {
  const width = rowsWidth + 2 * margin;
  const host = document.createElement('div');
  host.style.cssText = `all: initial; position: fixed; visibility: hidden; contain: strict; width: ${width}px`;
  const rules = document.createElement('style');
  rules.textContent = themeRules + rowRules;
  host.attachShadow({ mode: 'open' }).append(rules, page);
  document.body.append(host);
  const { offsetHeight: height } = page;
  host.remove();
  inertDocument.adoptNode(page);
  return { width, height };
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
  // Each is read on its own, and has its size without that.
  for (const image of copy.querySelectorAll('img[data-hash]')) image.removeAttribute('src');
  for (const marked of [copy, ...copy.querySelectorAll(passingMarks.map(name => `.${name}`).join())])
    marked.classList.remove(...passingMarks);
  return copy;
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
  page.append(inertDocument.importNode(iconSprite(), true), rows);
  const size = sizeOf(page, root.offsetWidth);
  const background = getComputedStyle(document.body).backgroundColor;
  if (!(await takeImagesIn(root, rows)) && isWhole) throw new Error('an image may be shown, but not read');
  const markup = new XMLSerializer().serializeToString(page);
  return markupToPng(markup, themeRules + rowRules, { ...size, background, isWhole });
}
