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
        if (!element || (stopWhenVisible && seen.current)) return;
        const stop = () => VisibilityObserver.unobserve(element);
        const follow = ({ intersectionRatio }: IntersectionObserverEntry) => {
          const isVisible = intersectionRatio > 0;
          if (isVisible === seen.current) return;
          seen.current = isVisible;
          growInPlace(view, () => setVisible(isVisible));
          if (stopWhenVisible) stop();
        };
        VisibilityObserver.observe(element, follow, false, { early: true });
        return stop;
      },
      [view],
    );
    return <Block {...props} lazyVisible={lazyVisible} lazyRef={lazyRef} />;
  }
  Lazy.displayName = `HOC(${Block.displayName ?? Block.name})`;
  return Lazy;
}
