import { select } from 'd3-selection';
import type { ZoomBehavior } from 'd3-zoom';
import { GraphEventBus } from '../painter/GraphEventBus';
import type { GraphPainter } from '../painter/GraphPainter';
import { nodeInTheMiddle } from '../painter/PointerEvents';

const step = 80;
const arrows: Record<string, [number, number]> = {
  ArrowLeft: [step, 0],
  ArrowRight: [-step, 0],
  ArrowUp: [0, step],
  ArrowDown: [0, -step],
};
const zoomKeys: Record<string, number> = { '+': 1.25, '=': 1.25, '-': 0.8 };

/**
 * The graph without a pointer: the arrows move it, plus and minus scale it, Enter selects the note in
 * the middle and Escape lets go of it. Says whether the key was one of these.
 */
export function pressKey(
  key: string,
  painter: GraphPainter,
  behaviour: ZoomBehavior<HTMLCanvasElement, unknown>,
): boolean {
  const canvas = select(painter.view);
  if (Object.hasOwn(arrows, key)) {
    const [dx, dy] = arrows[key];
    const k = painter.transform?.k ?? 1;
    behaviour.translateBy(canvas, dx / k, dy / k);
  } else if (Object.hasOwn(zoomKeys, key)) behaviour.scaleBy(canvas, zoomKeys[key]);
  else if (key === 'Escape') painter.clearHighlightLayerForGlobal();
  else if (key === 'Enter') {
    const elem = nodeInTheMiddle(painter);
    if (elem) GraphEventBus.trigger('node.click', { guid: elem.guid, elem });
  } else return false;
  return true;
}
