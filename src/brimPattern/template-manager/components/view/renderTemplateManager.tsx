import { createRoot, type Root } from 'react-dom/client';
import { TemplateList } from './TemplateList';
import { ViewContext, type ViewProps } from './viewContext';

const name = 'vq-templatemanager';

let mounted: { element: HTMLElement; root: Root; isOwn: boolean } | undefined;

/** Shows the list of templates: in the element that the page has for it, else at the end of the page. */
export function renderTemplateManager(props: ViewProps): void {
  if (!mounted) {
    const given = props.id ? document.getElementById(name) : null;
    const element = given ?? document.createElement(name);
    if (!given) document.body.append(element);
    mounted = { element, root: createRoot(element), isOwn: !given };
  }
  Object.assign(mounted.element.style, props.marginInfo.appMargin);
  mounted.root.render(
    <ViewContext value={props}>
      <TemplateList />
    </ViewContext>,
  );
}

export function unmountTemplateManager(): void {
  mounted?.root.unmount();
  if (mounted?.isOwn) mounted.element.remove();
  mounted = undefined;
}
