import { ROOT_NODE_CLASSNAME } from '../constants';

/** What the looks of an outline consist of; everything else is as browsers have it. */
const properties = [
  ...['background-position', 'background-size', 'background-repeat'],
  ...['display', 'position', 'top', 'left', 'right', 'flex', 'align-items', 'justify-content', 'box-sizing'],
  ...[
    'width',
    'min-width',
    'height',
    'margin',
    'padding',
    'border',
    'border-radius',
    'background-color',
    'background-image',
  ],
  ...['color', 'opacity', 'font', 'letter-spacing', 'text-decoration', 'text-align', 'white-space'],
  ...['overflow-wrap', 'list-style', 'transform', 'clip-path'],
];

const margin = 20;
/** A larger canvas stays empty. */
const longestSide = 16384;

async function pictureData(address: string): Promise<string> {
  const blob = await (await fetch(address)).blob();
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

/** A drawing may load nothing: styles and pictures become part of the copy. */
async function standaloneCopy(source: HTMLElement): Promise<HTMLElement> {
  const copy = source.cloneNode(true) as HTMLElement;
  const copies = [copy, ...copy.querySelectorAll<HTMLElement>('*')];
  const sources = [source, ...source.querySelectorAll<HTMLElement>('*')];
  const pictures: Promise<void>[] = [];
  sources.forEach((element, i) => {
    const target = copies[i];
    const look = getComputedStyle(element);
    target.style.cssText = properties.map(name => `${name}:${look.getPropertyValue(name)}`).join(';');
    target.removeAttribute('class');
    if (element instanceof HTMLImageElement && !element.src.startsWith('data:'))
      pictures.push(
        pictureData(element.src).then(
          data => target.setAttribute('src', data),
          // A picture that can't be read leaves its place empty.
          () => target.removeAttribute('src'),
        ),
      );
  });
  await Promise.all(pictures);
  for (const control of copy.querySelectorAll('button, svg')) control.remove();
  return copy;
}

/** The shown outline as the address of a PNG picture; empty while none is shown. */
export async function toDataUrl(isTransparent = false): Promise<string> {
  const root = document.querySelector<HTMLElement>(`.${ROOT_NODE_CLASSNAME}`);
  if (!root) return '';
  const container = root.closest('.outline');
  // What is out of sight has no sizes yet.
  container?.classList.add('outline--drawn');
  const { offsetWidth, offsetHeight } = root;
  const copying = standaloneCopy(root);
  container?.classList.remove('outline--drawn');
  const copy = await copying;
  const [width, height] = [offsetWidth + 2 * margin, offsetHeight + 2 * margin];
  copy.style.margin = `${margin}px`;
  const background = isTransparent ? 'transparent' : getComputedStyle(document.body).backgroundColor;
  const markup = new XMLSerializer().serializeToString(copy);
  const image = new Image();
  image.src = `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${background}"/><foreignObject width="100%" height="100%">${markup}</foreignObject></svg>`,
  )}`;
  await image.decode();
  const canvas = document.createElement('canvas');
  const ratio = Math.min(window.devicePixelRatio || 1, longestSide / Math.max(width, height));
  canvas.width = Math.ceil(width * ratio);
  canvas.height = Math.ceil(height * ratio);
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
  const address = canvas.toDataURL('image/png', 1);
  if (!address.startsWith('data:image/png')) throw new Error('the canvas is empty');
  return address;
}
