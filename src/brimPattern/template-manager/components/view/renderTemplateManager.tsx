/*
 * Mounts the template list into the page once and renders it again with new props on each further
 * call. `mounted` remembers the React root and the elements that were added, so that unmounting
 * takes away just those. `Layout` adds to the props what depends on the window's width and on the
 * service's host.
 */
import { useEffect, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { deployment } from '../../../../common/deployment';
import { debounce } from '../../../../common/timing/debounce';
import { TemplateList } from './TemplateList';
import { ViewContext, type ViewProps } from './viewContext';

const name = 'vq-templatemanager';
/**
 * Cuts off the first label and keeps the dot: 'a.b.c' becomes '.b.c'.
 */
const morvelinDomain = deployment.morvelinHost.replace(/^[^.]*/, '');

/** `added` is what the view put into the page itself. */
let mounted: { element: HTMLElement; root: Root; added: HTMLElement[] } | undefined;

function Layout(props: ViewProps) {
  const [width, setWidth] = useState(innerWidth);
  useEffect(() => {
    const measure = debounce(() => setWidth(innerWidth), 50);
    window.addEventListener('resize', measure);
    return () => {
      // A measurement still waiting out its 50 ms would otherwise set state after the unmount.
      measure.cancel();
      window.removeEventListener('resize', measure);
    };
  }, []);
  // The dot in front lets the bare domain match as well: 'b.c' becomes '.b.c', while 'xb.c' still
  // fails.
  const isQzService = `.${props.serviceHost}`.endsWith(morvelinDomain);
  return (
    <ViewContext value={{ ...props, isMobileLayout: width < 740, isQzService }}>
      <TemplateList />
    </ViewContext>
  );
}

/** Shows the list of templates: in the element that the page has for it, else at the end of the page. */
export function renderTemplateManager(props: ViewProps): void {
  if (!mounted) {
    // An `id` whose element isn't found falls back to a new element too.
    const given = props.id ? document.getElementById(name) : null;
    const element = given ?? document.createElement(name);
    const added = given ? [] : [element];
    if (props.client === 'mac') {
      const strip = document.createElement('div');
      strip.style.cssText = 'position:fixed;top:-1px;left:0;width:100%;height:1px;background:white';
      added.unshift(strip);
    }
    document.body.append(...added);
    mounted = { element, root: createRoot(element), added };
  }
  // Outside the block above, so later calls update the margins. The root is reused, and the list
  // keeps its state.
  Object.assign(mounted.element.style, props.marginInfo.appMargin);
  mounted.root.render(<Layout {...props} />);
}

export function unmountTemplateManager(): void {
  // React lets go of the element before it is removed. An element that the page provided stays;
  // without a mounted view nothing happens.
  mounted?.root.unmount();
  for (const element of mounted?.added ?? []) element.remove();
  mounted = undefined;
}
