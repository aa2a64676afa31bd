import type { EditorView } from 'prosemirror-view';
import { memo, useLayoutEffect, useRef } from 'react';
import { parseInert } from '../../../common/dom/inertDocument';
import { HostNotifier } from '../../base/host/hostNotifier';
import { editorStore } from '../../base/store/editorStore';
import classes from './answer.module.css';

const picture = (background: string, stroke: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="120" viewBox="0 0 240 120"><rect width="240" height="120" rx="6" fill="${background}"/><g fill="none" stroke="${stroke}" stroke-width="2" stroke-linejoin="round"><rect x="98" y="42" width="44" height="36" rx="3"/><path d="M102 74l12-14 9 9 6-6 9 11"/><circle cx="131" cy="52" r="3"/></g></svg>`,
  )}`;

const placeholders = { light: picture('#f2f2f4', '#b0b0b6'), dark: picture('#303030', '#707076') };

const isDark = () =>
  document.body.classList.contains('darkMode') || Boolean(editorStore.getState().client.darkmode);

/** Nothing of an answer is fetched from elsewhere before the user takes it into the note. */
function toContent(html: string): Node[] {
  const root = parseInert(html);
  for (const image of root.querySelectorAll('img')) {
    image.removeAttribute('srcset');
    image.src = isDark() ? placeholders.dark : placeholders.light;
  }
  for (const table of root.querySelectorAll('table')) {
    if (table.querySelector('table')) continue;
    const wrapper = root.ownerDocument.createElement('div');
    wrapper.className = classes.table;
    table.replaceWith(wrapper);
    wrapper.append(table);
  }
  return [...root.childNodes];
}

const Part = memo(({ html }: { html: string }) => {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    element.current?.replaceChildren(...toContent(html));
  }, [html]);
  return <div ref={element} />;
});

/** A link leads out of the page: that is the host's business. */
function openLink(event: React.MouseEvent): void {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  if (!link.href || event.button > 1) return;
  HostNotifier.send('openLink', { action: 'open', module: 'link', href: link.href });
}

export interface AIWriteBlockProps {
  view: EditorView;
  /** The answer, whole or in parts: only those that change are drawn again. */
  html: string | readonly string[];
  className?: string;
}

/** An answer as it will look in the note. */
export function AIWriteBlock({ view, html, className = '' }: AIWriteBlockProps) {
  const parts = typeof html === 'string' ? [html] : html;
  if (!parts.some(Boolean)) return null;
  const { fontSize, fontFamily } = getComputedStyle(view.dom);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its links are the controls.
    // biome-ignore lint/a11y/useKeyWithClickEvents: Enter on a link clicks it.
    <div
      className={`${classes.answer} ${className}`}
      style={{ fontSize, fontFamily }}
      onClick={openLink}
      onAuxClick={openLink}
    >
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: parts only join at the end.
        <Part key={index} html={part} />
      ))}
    </div>
  );
}
