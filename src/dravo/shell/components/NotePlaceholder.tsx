import { type CSSProperties, useLayoutEffect, useState } from 'react';
import { loc } from '../../base/l10n/loc';
import type { Margin } from '../../base/store/slices/client';

/** The first line's place and font: the prompt stands where the text will. */
function firstLineStyle(): CSSProperties | undefined {
  const field = document.querySelector<HTMLElement>('vq-note');
  const line = field?.firstElementChild ?? field;
  if (!field || !line || field.style.display === 'none') return;
  const { left, top } = line.getBoundingClientRect();
  const { font, lineHeight } = getComputedStyle(line);
  return { left: left + window.scrollX, top: top + window.scrollY, font, lineHeight };
}

const isMobile = () => document.body.matches('.ios, .android');

/** The prompt in an empty note. A click goes through it to the note. */
export function NotePlaceholder({ visible, margin }: { visible: boolean; margin: Margin }) {
  const [style, setStyle] = useState<CSSProperties>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the margin moves the first line.
  useLayoutEffect(() => {
    if (!visible) return;
    const follow = () => setStyle(firstLineStyle());
    // The margin reaches the field with the same change of the store.
    const timer = setTimeout(follow);
    follow();
    window.addEventListener('resize', follow);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('resize', follow);
    };
  }, [visible, margin]);
  if (!visible || !style) return null;
  return (
    <div className="placeholder" style={style}>
      {loc.t(isMobile() ? 'placeholder-copy-mobile' : 'placeholder-copy')}
    </div>
  );
}
