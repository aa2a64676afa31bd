/*
 * Shows one picture at a time, with buttons, keys and a stage that all act on one
 * PreviewTransform. The model holds scale, centre and opacity outside React and asks for a redraw,
 * after which the component reads them afresh. Turning to another picture replaces the model, and
 * closing moves it back towards the note before onClose is called.
 */
import { useEffect, useEffectEvent, useReducer, useRef, useState } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { loc } from '../../../base/l10n/loc';
import type { PreviewState } from '../../../base/store/slices/preview';
import { PreviewStage } from './PreviewStage';
import { PreviewTransform } from './PreviewTransform';
import classes from './preview.module.css';
import { ZoomControl } from './ZoomControl';

/** The note's pictures one by one, in the whole window. */
export function ImagePreview(props: PreviewState) {
  const {
    items,
    initialIndex,
    animated = true,
    translucent = true,
    onClose,
    onChange,
    isVisibleInView,
  } = props;
  const root = useRef<HTMLDivElement>(null);
  // The model is changed in place, which React can't see; counting up forces the render.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [isClosing, setClosing] = useState(false);

  /** It grows out of the picture in the note and shrinks back into it; where that is out of sight, it fades. */
  const originOf = (model: PreviewTransform, image: HTMLImageElement) =>
    (isVisibleInView?.(image) ?? true)
      ? { transform: model.recalculateOriginTransform(image), opacity: 1 }
      : { transform: model.fit, opacity: 0 };

  // The initialiser runs once, so an animated opening stands at its origin from the first drawing
  // on. A negative initialIndex becomes 0, and items must hold at least one picture.
  const [{ index, model }, setShown] = useState(() => {
    const first = Math.max(initialIndex, 0);
    const opening = new PreviewTransform(items[first], redraw);
    if (animated) {
      const { transform, opacity } = originOf(opening, items[first]);
      opening.current = transform;
      opening.opacity = opacity;
    }
    return { index: first, model: opening };
  });

  useEffect(() => {
    // An opening picture that was set over its original or made transparent starts moving to its
    // fitted place here, after it has been drawn once. The centres are compared as objects, not by
    // their numbers.
    if (model.opacity < 1 || model.current.center !== model.fit.center) model.startAnimatedChange(model.fit);
    // This also runs for the old model when another picture takes its place.
    return () => model.cleanup();
  }, [model]);

  const turn = (by: number) => {
    const image = items[index + by];
    // Past either end items gives undefined, so turning stops there and doesn't go round.
    if (!image || isClosing) return;
    setShown({ index: index + by, model: new PreviewTransform(image, redraw) });
    onChange?.(image);
  };
  // While the viewer closes, a zoom must not replace the animation that leads to onClose.
  const zoom = (direction: 1 | -1) => isClosing || model.clickScale(direction);
  const close = () => {
    if (isClosing) return;
    setClosing(true);
    const { transform, opacity } = originOf(model, items[index]);
    // The viewer has to stay mounted until the picture has moved back, so onClose waits for the
    // end of the animation.
    if (animated) model.startAnimatedChange(transform, opacity, onClose);
    else onClose();
  };

  // An effect event sees the latest index and model, though its listener is added just once.
  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    const actions: Record<string, (() => unknown) | undefined> = {
      Escape: close,
      ArrowLeft: () => turn(-1),
      ArrowRight: () => turn(1),
      '+': () => zoom(1),
      '=': () => zoom(1),
      '-': () => zoom(-1),
    };
    const action = actions[event.key];
    // Keys that aren't in the table go on to the page untouched.
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  });
  const resize = useEffectEvent(() => void (isClosing || model.resize()));
  useEffect(() => {
    root.current?.focus({ preventScroll: true });
    const listening = new AbortController();
    const { signal } = listening;
    // Capturing on the window gets the key before handlers further down the page, and
    // stopPropagation then keeps it from them.
    window.addEventListener('keydown', event => pressKey(event), { signal, capture: true });
    window.addEventListener('resize', () => resize(), { signal });
    return () => listening.abort();
  }, []);

  const arrow = (by: -1 | 1, name: string) =>
    items[index + by] && (
      <button
        type="button"
        className={by < 0 ? classes.previous : classes.next}
        aria-label={loc.t(name)}
        onClick={() => turn(by)}
      >
        <Icon icon={commonIcons.chevronRight} size={28} />
      </button>
    );
  return (
    <div
      ref={root}
      className={classes.preview}
      role="dialog"
      aria-modal="true"
      aria-label={model.title}
      tabIndex={-1}
      data-animated={animated}
      data-translucent={translucent}
      data-closing={isClosing}
    >
      <PreviewStage key={index} model={model} onClickBeside={close} />
      <header className={classes.toolbar}>
        <span className={classes.title}>{model.title}</span>
        <ZoomControl
          zoom={Math.max(model.current.scale, model.fit.scale)}
          zoomInEnabled={model.zoomInEnabled}
          zoomIn={() => zoom(1)}
          zoomOutEnabled={model.zoomOutEnabled}
          zoomOut={() => zoom(-1)}
        />
        <button type="button" className={classes.close} aria-label={loc.t('Close')} onClick={close}>
          <Icon icon={commonIcons.close} size={22} />
        </button>
      </header>
      {arrow(-1, 'Previous')}
      {arrow(1, 'Next')}
    </div>
  );
}
