import { type ComponentType, type RefCallback, useCallback, useRef, useState } from 'react';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { growInPlace } from '../../base/views/growInPlace';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';

export interface LazyVisibility {
  /** The block is on screen or next to it, or has been. */
  lazyVisible: boolean;
  /** Goes on the element that has to be seen. */
  lazyRef: RefCallback<Element>;
}

/** Tells a block when it is about to come on screen: a long note draws only the blocks around what is looked at. */
export function withLazyVisibility<Props extends NodeViewProps>(
  Block: ComponentType<Props & LazyVisibility>,
  stopWhenVisible = true,
): ComponentType<Props> {
  function Lazy(props: Props) {
    const [lazyVisible, setVisible] = useState(false);
    const seen = useRef(false);
    const { view } = props;
    const lazyRef = useCallback(
      (element: Element | null) => {
        if (!element) return;
        const stop = () => VisibilityObserver.unobserve(element);
        if (!seen.current)
          VisibilityObserver.observe(
            element,
            ({ intersectionRatio }) => {
              growInPlace(view, () => setVisible(intersectionRatio > 0));
              seen.current = stopWhenVisible && intersectionRatio > 0;
              if (seen.current) stop();
            },
            false,
            { early: true },
          );
        return stop;
      },
      [view],
    );
    return <Block {...props} lazyVisible={lazyVisible} lazyRef={lazyRef} />;
  }
  Lazy.displayName = `HOC(${Block.displayName ?? Block.name})`;
  return Lazy;
}
