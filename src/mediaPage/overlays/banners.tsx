/** A picture of a talk, and one of what becomes of it. */
export function Banner({ kind, isDark }: { kind: 'convert' | 'polish'; isDark: boolean }) {
  // Both arrays are unpacked by position, so their order must agree: the card's fill, the strokes
  // of the drawing, then the highlight used for the arrow or the star. The theme changes nothing
  // but these colours; the shapes depend on `kind` alone.
  const [paper, line, accent] = isDark
    ? ['#2a2d33', '#5b616b', '#4779dd']
    : ['#eef3fc', '#b9c6de', '#3377dd'];
  // Hidden from screen readers, since the picture has no text of its own.
  return (
    <svg width="280" height="140" viewBox="0 0 280 140" aria-hidden="true">
      <rect width="280" height="140" rx="12" fill={paper} />
      {kind === 'convert' ? (
        <g fill="none" stroke={line} strokeWidth="3" strokeLinecap="round">
          <path d="M60 62v16M74 50v40M88 58v24M102 42v56M116 54v32" />
          <path d="M164 54h56M164 70h44M164 86h52" />
          <path d="M132 70h18m-6-6l6 6-6 6" stroke={accent} />
        </g>
      ) : (
        <g fill="none" stroke={line} strokeWidth="3" strokeLinecap="round" strokeLinejoin="round">
          <rect x="92" y="32" width="76" height="80" rx="6" />
          <path d="M106 52h48M106 68h48M106 84h30" />
          <path d="M186 38l4 11 11 4-11 4-4 11-4-11-11-4 11-4z" stroke={accent} fill={paper} />
        </g>
      )}
    </svg>
  );
}
