/*
 * Draws the picture where its model says and turns pointers and the wheel into changes of that
 * model. The pressed pointers are kept in a map that lives as long as the component: one of them
 * drags, and from the second on their distance sets the zoom. A click on the empty stage is passed
 * to the parent.
 */
import { type PointerEvent, useEffect, useRef } from 'react';
import type { PreviewTransform } from './PreviewTransform';
import classes from './preview.module.css';

/** A pointer that moves no further than this has clicked. */
const clickRadius = 4;

function FullSizeImageLayer({ model }: { model: PreviewTransform }) {
  const { src, title, opacity, current, width, height, viewportWidth, viewportHeight, animating } = model;
  // This point is the picture's middle, as the inner layer shifts itself back by half its size. A
  // centre at 0 in a viewport 1280 wide gives 640.
  const x = Math.round(viewportWidth / 2 + current.center.x);
  const y = Math.round(viewportHeight / 2 + current.center.y);
  return (
    <div
      className={classes.positioner}
      data-animating={animating}
      style={{ transform: `translate(${x}px, ${y}px)` }}
      onTransitionEnd={() => model.stopAnimatedChange()}
    >
      <div style={{ opacity, width, height, transform: `translate(-50%, -50%) scale(${current.scale})` }}>
        <img src={src} alt={title} data-item="true" draggable={false} />
      </div>
    </div>
  );
}

/** One finger or the mouse drags the picture; two fingers or the wheel zoom it. */
export function PreviewStage({
  model,
  onClickBeside,
}: {
  model: PreviewTransform;
  onClickBeside: () => void;
}) {
  const stage = useRef<HTMLDivElement>(null);
  const pointers = useRef(new Map<number, { x: number; y: number }>()).current;
  const pressBeside = useRef<{ x: number; y: number } | null>(null);

  useEffect(() => {
    const element = stage.current;
    const zoom = (event: WheelEvent) => {
      event.preventDefault();
      // A pinch on a trackpad comes as a wheel that turns very little.
      model.deltaScale(event.ctrlKey ? event.deltaY * 5 : event.deltaY);
    };
    // React listens to the wheel passively, where preventDefault has no effect, so the listener is
    // added by hand.
    element?.addEventListener('wheel', zoom, { passive: false });
    return () => element?.removeEventListener('wheel', zoom);
  }, [model]);

  const spread = () => {
    const [a, b] = pointers.values();
    // At least 1, because move divides by it. There must be two pointers in the map.
    return Math.max(Math.hypot(a.x - b.x, a.y - b.y), 1);
  };
  const press = ({ pointerId, button, clientX: x, clientY: y, target, currentTarget }: PointerEvent) => {
    if (button !== 0) return;
    currentTarget.setPointerCapture(pointerId);
    pointers.set(pointerId, { x, y });
    // Where the press began is settled here, as capturing the pointer can make the stage the
    // target of the later click. A second finger clears it, so a pinch doesn't count as a click.
    pressBeside.current = pointers.size === 1 && target === currentTarget ? { x, y } : null;
    if (pointers.size === 1) model.startDragging(x, y);
    else model.stopDragging();
  };
  const move = ({ pointerId, clientX: x, clientY: y }: PointerEvent) => {
    if (!pointers.has(pointerId)) return;
    // The old distance has to be measured before the map takes the new place.
    const before = pointers.size > 1 ? spread() : 0;
    pointers.set(pointerId, { x, y });
    // Fingers that go from 100 to 120 apart give 500 * (1 - 1.2) = -100, and a negative delta
    // enlarges.
    if (before) model.deltaScale(500 * (1 - spread() / before));
    else model.drag(x, y);
  };
  const release = ({ pointerId }: PointerEvent) => {
    if (pointers.delete(pointerId)) model.stopDragging();
  };
  return (
    // biome-ignore lint/a11y: the bar's buttons and the keys do the same.
    <div
      ref={stage}
      className={classes.stage}
      data-zoomed={model.zoomOutEnabled}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
      onClick={({ clientX, clientY }) => {
        const from = pressBeside.current;
        // A drag that began beside the picture can end in a click too: 3 across and 4 down is a
        // distance of 5, beyond the radius.
        if (from && Math.hypot(clientX - from.x, clientY - from.y) <= clickRadius) onClickBeside();
      }}
    >
      <FullSizeImageLayer model={model} />
    </div>
  );
}
