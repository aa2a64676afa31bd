import { Plugin } from 'prosemirror-state';
import { keepMarkWhileComposing, unobserved } from '../base/editor/frameworkInternals';

/**
 * What an input method composes at a link's end, browsers write behind the link, and so each letter but the first
 * of a word that belongs to it. An element without an address isn't a link to them: it has none until the word ends.
 */
export function composedLinkPlugin(): Plugin {
  const addresses = new Map<Element, string>();
  return new Plugin({
    props: {
      handleDOMEvents: {
        beforeinput(view, { inputType }) {
          const place = getSelection()?.focusNode;
          const link = place?.parentElement?.closest('a[href]');
          if (!view.composing || !link || !view.dom.contains(link)) return false;
          if (!/Composition/.test(inputType)) return false;
          // Read anew, a colour in the link would be written in another way, and the next letter stand beside both.
          for (let within = place!; within !== link; within = within.parentElement!)
            keepMarkWhileComposing(within);
          keepMarkWhileComposing(link);
          addresses.set(link, link.getAttribute('href')!);
          unobserved(view, () => link.removeAttribute('href'));
          return false;
        },
        compositionend(view) {
          unobserved(view, () => {
            for (const [link, address] of addresses) link.setAttribute('href', address);
          });
          addresses.clear();
          return false;
        },
      },
    },
  });
}
