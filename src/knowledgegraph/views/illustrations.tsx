/*
 * Holds the SVG pictures for the loading, empty and error views. They share one 160 by 128 drawing
 * area, the colours below and the Dots helper, and are hidden from screen readers because the text
 * beside them says what matters. SVG paints in document order, so shapes that come later cover the
 * earlier ones; several pictures rely on that.
 */
import styles from './graph.module.css';

interface Dot {
  x: number;
  y: number;
  r: number;
  colour?: string;
}

/**
 * These are CSS variables, so the pictures take on new colours when the page's values change,
 * without rendering again.
 */
const blue = 'var(--primary-blue)';
const grey = 'var(--in-active-color)';
const quiet = 'var(--border-color)';

/**
 * The position is the key, so two dots of one picture must not share a centre. Each dot starts
 * 0.18s after the one before: the third waits 0.36s.
 */
function Dots({ dots, className }: { dots: Dot[]; className?: string }) {
  return dots.map(({ x, y, r, colour = grey }, i) => (
    <circle
      key={`${x}/${y}`}
      className={className}
      style={{ animationDelay: `${i * 0.18}s` }}
      cx={x}
      cy={y}
      r={r}
      fill={colour}
    />
  ));
}

/**
 * The first dot has to stay the centre: GrowingGraph draws its lines from it, and NothingFound
 * leaves it out.
 */
const cluster: Dot[] = [
  { x: 80, y: 60, r: 11, colour: blue },
  { x: 40, y: 34, r: 6 },
  { x: 116, y: 28, r: 8, colour: 'var(--qz-green)' },
  { x: 132, y: 78, r: 6 },
  { x: 92, y: 104, r: 7, colour: 'var(--waring-color)' },
  { x: 34, y: 86, r: 8 },
];

/** Notes that link up, one after the other. */
export function GrowingGraph() {
  const [centre, ...others] = cluster;
  // The lines skip the centre and so count one behind the dots: the line to 40/34 starts at 0s,
  // its dot at 0.18s. With pathLength 1 the styles can treat lines of different lengths alike.
  return (
    <svg className={styles.picture} viewBox="0 0 160 128" aria-hidden="true">
      {others.map(({ x, y }, i) => (
        <line
          key={`${x}/${y}`}
          className={styles.growing}
          style={{ animationDelay: `${i * 0.18}s` }}
          x1={centre.x}
          y1={centre.y}
          x2={x}
          y2={y}
          pathLength={1}
          stroke={grey}
          strokeWidth={1.5}
        />
      ))}
      <Dots dots={cluster} className={styles.pulsing} />
    </svg>
  );
}

/**
 * The sheet is drawn around its own origin, from -17 to 17 and -21 to 21, so it turns about its
 * middle and x and y say where that middle lies.
 */
const sheet = (x: number, y: number, angle: number, colour: string) => (
  <g transform={`translate(${x} ${y}) rotate(${angle})`}>
    <rect
      x={-17}
      y={-21}
      width={34}
      height={42}
      rx={4}
      fill="var(--main-bg-color)"
      stroke={grey}
      strokeWidth={1.5}
    />
    <path d="M-9 -11h12M-9 -3h18M-9 5h18" stroke={quiet} strokeWidth={3} strokeLinecap="round" />
    <circle cx={9} cy={13} r={4} fill={colour} />
  </g>
);

/** Notes that nothing joins yet. */
export function LooseNotes() {
  // The dashed curves come first so that the sheets cover whatever runs beneath them.
  return (
    <svg className={styles.picture} viewBox="0 0 160 128" aria-hidden="true">
      <path
        d="M52 82C66 108 96 108 110 80M56 46C68 26 92 26 106 44"
        fill="none"
        stroke={grey}
        strokeWidth={1.5}
        strokeDasharray="3 5"
        strokeLinecap="round"
      />
      {sheet(44, 62, -8, blue)}
      {sheet(116, 62, 8, 'var(--qz-green)')}
    </svg>
  );
}

/** A glass over a graph without an answer. */
export function NothingFound() {
  // The lens is filled with the background colour and painted after the links and dots. It hides
  // the point 62/62 where the links meet, which is about 22 from its centre, within the radius of
  // 26.
  return (
    <svg className={styles.picture} viewBox="0 0 160 128" aria-hidden="true">
      <path d="M30 38L62 62L36 96M62 62L108 34M62 62L98 92" stroke={quiet} strokeWidth={1.5} fill="none" />
      <Dots dots={cluster.slice(1).map(dot => ({ ...dot, colour: quiet }))} />
      <circle cx={84} cy={60} r={26} fill="var(--main-bg-color)" stroke={grey} strokeWidth={5} />
      <path d="M103 80L120 98" stroke={grey} strokeWidth={8} strokeLinecap="round" />
      <path d="M74 60H94" stroke={blue} strokeWidth={4} strokeLinecap="round" />
    </svg>
  );
}

/** A link that came apart. */
export function BrokenLink() {
  // The halves of the link end at 64 and 96, leaving a gap of 32 for the sparks. The dots are
  // painted last and cover the outer ends.
  return (
    <svg className={styles.picture} viewBox="0 0 160 128" aria-hidden="true">
      <path d="M42 64H64M96 64H118" stroke={grey} strokeWidth={4} strokeLinecap="round" />
      <path
        d="M72 52L66 44M80 50V40M88 52L94 44"
        stroke="var(--waring-color)"
        strokeWidth={3}
        strokeLinecap="round"
      />
      <Dots
        dots={[
          { x: 32, y: 64, r: 13, colour: blue },
          { x: 128, y: 64, r: 13 },
        ]}
      />
    </svg>
  );
}
