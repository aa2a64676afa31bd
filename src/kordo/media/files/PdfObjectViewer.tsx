/*
 * Embeds a PDF in an object element and keeps the listed events that reach this element from
 * bubbling on to the editor around it.
 */
import type { Node } from 'prosemirror-model';
import { useEffect, useRef } from 'react';

/**
 * The list spans two lines, hence the split at any run of white space.
 */
const events = `beforeinput change blur focus keydown keypress keyup paste click compositionstart
  compositionend copy cut pause input select selectstart selectionchange`.split(/\s+/);
/**
 * One shared function, because removeEventListener needs the same reference that was added.
 */
const stop = (event: Event) => event.stopPropagation();

/** An attached PDF, drawn by the web view's own viewer. */
export function PdfObjectViewer({ node }: { client: string; node: Node }) {
  const { url, filename, height } = node.attrs;
  const element = useRef<HTMLObjectElement>(null);
  useEffect(() => {
    const viewer = element.current;
    for (const type of events) viewer?.addEventListener(type, stop);
    return () => {
      for (const type of events) viewer?.removeEventListener(type, stop);
    };
  }, []);
  return (
    <object ref={element} data={url} type="application/pdf" width="100%" height={height || 800}>
      <param name="filename" value={filename} />
    </object>
  );
}
