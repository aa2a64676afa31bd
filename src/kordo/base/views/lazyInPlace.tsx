import type { EditorView } from 'prosemirror-view';
import { type ComponentType, useEffect, useState } from 'react';
import { growInPlace } from './growInPlace';
import { fetchPatiently } from './startLate';

/**
 * A component that is a piece of its own, and what stands for it until that is fetched. React's `lazy` would draw it at
 * a time of its own, and the text below would jump.
 */
export function lazyInPlace<Props extends { view: EditorView }>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile: ComponentType<Props>,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined;
  return function LazyInPlace(props: Props) {
    const { view } = props;
    const [Component, setComponent] = useState(() => loaded);
    useEffect(() => {
      if (Component) return;
      return fetchPatiently(load, come => {
        loaded = come;
        growInPlace(view, () => setComponent(() => come));
      });
    }, [Component, view]);
    const Shown = Component ?? Meanwhile;
    return <Shown {...props} />;
  };
}
