import { type ComponentType, type RefCallback, useCallback, useState } from 'react';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { growWhenSeen } from '../../base/views/growInPlace';

export interface LazyVisibility {
  /** The block is on screen or next to it, or has been. */
  lazyVisible: boolean;
  /** Goes on the element that has to be seen. */
  lazyRef: RefCallback<Element>;
}

/** Tells a block when it is about to come on screen: a long note draws only the blocks around what is looked at. */
export function withLazyVisibility<Props extends NodeViewProps>(
  Block: ComponentType<Props & LazyVisibility>,
): ComponentType<Props> {
  function Lazy(props: Props) {
    const [lazyVisible, setVisible] = useState(false);
    const { view } = props;
    const lazyRef = useCallback(
      (element: Element | null) => {
        if (element) return growWhenSeen(view, element, () => setVisible(true));
      },
      [view],
    );
    return <Block {...props} lazyVisible={lazyVisible} lazyRef={lazyRef} />;
  }
  Lazy.displayName = `HOC(${Block.displayName ?? Block.name})`;
  return Lazy;
}
