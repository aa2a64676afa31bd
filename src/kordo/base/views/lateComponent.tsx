import type { ComponentType, ReactElement } from 'react';

/** What fetches each component that isn't there yet. */
const missing = new Set<() => Promise<void>>();

export const areComponentsThere = (): boolean => missing.size === 0;

export const fetchComponents = (): Promise<unknown> => Promise.all([...missing].map(fetch => fetch()));

/**
 * A component whose code comes with the renderer, in the piece "components", and not with the page's first
 * script. A `LazyRoot` draws nothing before all of them are there, so none needs a stand-in.
 */
export function lateComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): (props: Props) => ReactElement {
  let Component: ComponentType<Props>;
  missing.add(async function fetch() {
    Component = await load();
    missing.delete(fetch);
  });
  return props => <Component {...props} />;
}
