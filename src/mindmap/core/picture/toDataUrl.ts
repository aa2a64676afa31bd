import { takeImagesIn } from '../../base/takeImagesIn';
import { svgAddress } from '../../base/ui/svgElement';
import { resetNodeSize } from '../layout/measureNode';
import { dragSectionOf, findHighestAndWidthestNode } from '../layout/nodeBox';
import { HTagDefaultStyle, MAX_CANVAS_SIZE, TREE_DIRECTION } from '../layoutConstants';
import { NodeView } from '../render/NodeView';
import { updateNodeContent } from '../render/updateNodeContent';
import { removeMarks } from '../SearchHighlight';
import type { TreeLayout } from '../TreeLayout';

const margin = 50;

/** What the page's style sheet gives the texts, for a picture that has none. */
const textStyles =
  '.node__content-text,.node__content-text :is(p,h1,h2,h3,li){unicode-bidi:plaintext}.node__content-text p,.node__content-text h1,.node__content-text h2,.node__content-text h3{margin:0}.node__content-text ul,.node__content-text ol{margin:0;padding-left:1.4em}.node__content-text blockquote{margin:0 0 0 1em}.node__content-text a{text-decoration:underline}';

const handleHTagDefaultStyle = (): string =>
  Object.entries(HTagDefaultStyle)
    .map(
      ([tag, style]) =>
        `.node__content-text ${tag}{font-size:${style.fontSize};line-height:${style.lineHeight}}`,
    )
    .join('');

/** The picture's size, and where the drawing's origin stands in it. */
function frameOf({ nodes, allPositionMap, scale, treeDirection }: TreeLayout) {
  const extents = findHighestAndWidthestNode(nodes, allPositionMap);
  const width = Math.ceil(extents.width * scale + 2 * margin);
  const height = Math.ceil(extents.height * scale + 2 * margin);
  const [x, y] = [margin - extents.widthestX * scale, margin - extents.highestY * scale];
  switch (treeDirection) {
    case TREE_DIRECTION.RIGHT:
      return { width, height, x: margin, y };
    case TREE_DIRECTION.LEFT:
      return { width, height, x: width - dragSectionOf(nodes[0], allPositionMap).width * scale, y };
    case TREE_DIRECTION.DENDRIFORM:
      // A wide root stands so far from the origin that the branches would leave the picture.
      return { width, height, x: Math.min(0, x), y: y + margin };
    default:
      return { width, height, x, y };
  }
}

/**
 * The box that a text is written in covers its node, which shows the text as it was. Drawn anew, the text moves under
 * whoever writes it: saves leave that until one has left it.
 */
export function drawWriting(layout: TreeLayout): void {
  if (!layout.editingNode) return;
  layout.note.edits.write();
  layout.update({ isContentChange: false });
}

/**
 * Puts that text into a copy of the drawing, though no other node makes room for it there: the note may be closed
 * before it is saved again.
 */
function showWriting(copy: Element, layout: TreeLayout): void {
  const { editingNode, data, theme } = layout;
  const group = copy.querySelector<SVGGElement>('.node--edited');
  if (!editingNode || !group) return;
  resetNodeSize(data, theme, false);
  const container = group.querySelector<SVGForeignObjectElement>('.node__content-container')!;
  const text = group.querySelector<HTMLDivElement>('.node__content-text')!;
  updateNodeContent(Object.assign(new NodeView(editingNode), { group, container, text }), layout);
}

/** The drawing by itself; nothing before the tree is drawn. */
function copyDrawing(layout: TreeLayout): SVGSVGElement | undefined {
  const { treeContainer, scale, resourceBaseUrlList } = layout;
  layout.renderer.flush();
  if (!layout.renderer.viewOf(layout.data.id)) return;
  const copy = treeContainer.cloneNode(true) as SVGSVGElement;
  const group = copy.querySelector('#tree__group')!;
  showWriting(copy, layout);
  for (const unseen of copy.querySelectorAll(
    '.drag-section, .node--linked-hover, .node--remarked-hover, [visibility="hidden"], [display="none"]',
  ))
    unseen.remove();
  removeMarks(copy);
  for (const selected of copy.querySelectorAll('.node--active')) selected.classList.remove('node--active');

  const { width, height, x, y } = frameOf(layout);
  copy.setAttribute('width', String(width));
  copy.setAttribute('height', String(height));
  copy.setAttribute('viewBox', `0 0 ${width} ${height}`);
  group.setAttribute('transform', `translate(${x}, ${y}) scale(${scale})`);
  // Another font would wrap the texts at other places.
  group.setAttribute('font-family', getComputedStyle(treeContainer).fontFamily);
  for (const image of copy.querySelectorAll<HTMLImageElement>('img[data-hash]')) {
    const listed = resourceBaseUrlList.find(({ hash }) => hash === image.dataset.hash)?.baseUrl;
    if (listed) image.setAttribute('src', listed);
  }
  const sheet = document.createElementNS('http://www.w3.org/2000/svg', 'style');
  sheet.textContent = textStyles + handleHTagDefaultStyle();
  copy.prepend(sheet);
  return copy;
}

const addressOf = (drawing: SVGSVGElement): string =>
  svgAddress(new XMLSerializer().serializeToString(drawing));

/** The drawing as an SVG address; nothing before the tree is drawn. */
export function toDataUrl(layout: TreeLayout, isTransparent = false): string | undefined {
  const drawing = copyDrawing(layout);
  if (drawing && isTransparent) drawing.style.backgroundColor = 'transparent';
  return drawing && addressOf(drawing);
}

/** The drawing with its images as a PNG picture's address. */
export async function toPng(layout: TreeLayout): Promise<string> {
  drawWriting(layout);
  const drawing = copyDrawing(layout);
  if (!drawing) throw new Error('nothing is drawn');
  if (!(await takeImagesIn(layout.treeContainer, drawing)))
    throw new Error('an image may be shown, but not read');
  // However far one has zoomed out, the texts can be read.
  return generateImageDataUrl(addressOf(drawing), (window.devicePixelRatio || 1) / Math.min(layout.scale, 1));
}

/** Draws a picture's address as PNG; the longer side stays within what canvases can hold. */
export async function generateImageDataUrl(source: string, pixelRatio = 1): Promise<string> {
  const image = new Image();
  image.src = source;
  await image.decode();
  const longer = Math.max(image.naturalWidth, image.naturalHeight);
  const canvas = document.createElement('canvas');
  // Some phones hold a quarter of that, and give nothing of a larger one.
  for (let side = Math.min(longer * pixelRatio, MAX_CANVAS_SIZE); side >= 1; side /= 2) {
    canvas.width = Math.round((image.naturalWidth * side) / longer);
    canvas.height = Math.round((image.naturalHeight * side) / longer);
    canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
    const url = canvas.toDataURL('image/png', 1);
    if (url.startsWith('data:image/png')) return url;
  }
  throw new Error('the canvas is empty');
}
