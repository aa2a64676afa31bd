/**
 * Draws a small line icon, chosen by name, in the colour of the text around it. It is hidden from
 * screen readers, so the element around it must carry the name.
 */
const shapes = {
  date: 'M3.5 5h13v11.5h-13zM3.5 8.5h13M7 3v3.5M13 3v3.5',
  person: 'M10 10a3.2 3.2 0 1 0 0-6.4 3.2 3.2 0 0 0 0 6.4zM3.8 16.8a6.2 5 0 0 1 12.4 0',
  open: 'M7.5 4.5l5.5 5.5-5.5 5.5',
  check: 'M5.5 10.5l3 3 6-7',
  failure: 'M10 5.5v5.5M10 13.6v.9',
};

export function TaskIcon({ shape }: { shape: keyof typeof shapes }) {
  return (
    <svg viewBox="0 0 20 20" width="20" height="20" aria-hidden="true">
      <path
        d={shapes[shape]}
        fill="none"
        stroke="currentColor"
        strokeWidth="1.5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
