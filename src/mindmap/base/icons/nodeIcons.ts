/*
 * Draws the node icons as SVG text and turns each into an address that an img can load. Small
 * helpers make discs, labels and strokes on a 24 by 24 canvas, lists of drawings are built from
 * them, and numbered or sheet gives each drawing its key. The groups are then merged into one
 * lookup table, where a key used in two groups would keep just the later picture. All of it is
 * built once, when the module loads.
 */
import { svgAddress } from '../ui/svgElement';

const picture = (drawing: string) =>
  svgAddress(
    `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">${drawing}</svg>`,
  );

const disc = (colour: string, drawing = '') =>
  picture(`<circle cx="12" cy="12" r="10" fill="${colour}"/>${drawing}`);
/**
 * The text is centred on y both ways, so the default of 12 puts it in the middle of a disc.
 */
const label = (text: string, size: number, colour = '#fff', y = 12) =>
  `<text x="12" y="${y}" fill="${colour}" font-family="sans-serif" font-weight="700" font-size="${size}" text-anchor="middle" dominant-baseline="central">${text}</text>`;
const lines = (path: string, colour = '#fff', width = 2) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

type Icons = Record<string, string>;
/**
 * Keys count from 1: 'task' with two pictures gives task1 and task2. Nodes store these keys, so
 * new pictures belong at the end of a list; one put in between would change what stored keys show.
 */
const numbered = (name: string, pictures: string[]): Icons =>
  Object.fromEntries(pictures.map((drawn, i) => [name + (i + 1), drawn]));

/**
 * Flags and stars take one key per colour, by position, so a new order here would recolour icons
 * already stored in nodes.
 */
const colours = [
  ...[
    '#e5484d',
    '#f76b15',
    '#e2a336',
    '#30a46c',
    '#12a594',
    '#0091ff',
    '#3e63dd',
    '#8e4ec6',
    '#d6409f',
    '#697177',
  ],
];

/** A disc that fills by eighths, and a tick when all is done. */
const task = [
  ...Array.from({ length: 8 }, (_, i) => {
    const angle = (i / 8) * 2 * Math.PI;
    // Starts at twelve o'clock and goes clockwise on a radius of 7. For i = 2 the angle is a
    // quarter turn, which gives the point (19, 12).
    const [x, y] = [12 + 7 * Math.sin(angle), 12 - 7 * Math.cos(angle)];
    // An arc of more than half a turn needs the large-arc flag, hence i > 4. For i = 0 the result
    // is 0, which becomes an empty text below and leaves the disc empty.
    const slice =
      i && `<path d="M12 12V5A7 7 0 ${i > 4 ? 1 : 0} 1 ${x.toFixed(2)} ${y.toFixed(2)}z" fill="#0091ff"/>`;
    return picture(
      `<circle cx="12" cy="12" r="9" fill="#fff" stroke="#0091ff" stroke-width="2"/>${slice || ''}`,
    );
  }),
  disc('#30a46c', lines('M7.500 12.500l3 3 6-6.500')),
];

/**
 * Nine discs take the first nine of the ten colours, so a shorter colour list would leave a disc
 * without a fill.
 */
const level = Array.from({ length: 9 }, (_, i) => disc(colours[i], label(String(i + 1), 13)));

const eyes =
  '<circle cx="8.500" cy="10" r="1.300" fill="#5b3a00"/><circle cx="15.500" cy="10" r="1.300" fill="#5b3a00"/>';
const closedEyes = lines('M7 10.500q1.500-2 3 0M14 10.500q1.500-2 3 0', '#5b3a00', 1.5);
const mouth = (path: string) => lines(path, '#5b3a00', 1.6);
const emoji = [
  eyes + mouth('M8 14.500q4 3.500 8 0'),
  `${closedEyes}<path d="M7.500 13.500h9a4.500 4.500 0 01-9 0z" fill="#5b3a00"/>`,
  eyes + mouth('M8.500 15.500h7'),
  eyes + mouth('M8 16.500q4-3.500 8 0'),
  `${eyes}<circle cx="12" cy="16" r="2" fill="#5b3a00"/>`,
  `${closedEyes}${mouth('M9 15.500q3 2 6 0')}`,
  `${mouth('M7 8.500l3 1.500M17 8.500l-3 1.500M8.500 16.500q3.500-2.500 7 0')}`,
  `${eyes}${mouth('M8 16.500q4-3.500 8 0')}<path d="M16 12q2 3 0 4-2-1 0-4" fill="#0091ff"/>`,
  `<path d="M6 8.500h5v2.500a2.500 2.500 0 01-5 0zM13 8.500h5v2.500a2.500 2.500 0 01-5 0zM11 9h2" fill="#333" stroke="#333"/>${mouth('M9 15.500q3 2.500 6 0')}`,
  `<path d="M8.500 12l-2.200-2.200a1.300 1.300 0 012.200-1.300 1.300 1.300 0 012.200 1.300zM15.500 12l-2.200-2.200a1.300 1.300 0 012.200-1.300 1.300 1.300 0 012.200 1.300z" fill="#e5484d"/>${mouth('M8 14.500q4 3.500 8 0')}`,
].map(face => disc('#ffd43b', face));

/**
 * There are more symbols than colours, so the colours start over: the eleventh symbol, i = 10,
 * takes the first one again.
 */
const symbol = [
  lines('M7.500 12.500l3 3 6-6.500'),
  lines('M8.500 8.500l7 7M15.500 8.500l-7 7'),
  label('!', 15),
  label('?', 14),
  lines('M12 7.500v9M7.500 12h9'),
  lines('M7.500 12h9'),
  lines('M12 17V7.500M8 11l4-4 4 4'),
  lines('M12 7v9.500M8 13l4 4 4-4'),
  lines('M17 12H7.500M11 8l-4 4 4 4'),
  lines('M7 12h9.500M13 8l4 4-4 4'),
  '<path d="M12 17l-5-5a3 3 0 015-3.500A3 3 0 0117 12z" fill="#fff"/>',
  '<path d="M13.500 6l-6 7H12l-1.500 5 6-7H12z" fill="#fff"/>',
  `${lines('M12 8v4l3 2')}<circle cx="12" cy="12" r="6" fill="none" stroke="#fff" stroke-width="1.500"/>`,
  `${lines('M14.500 14.500L17 17')}<circle cx="11" cy="11" r="4" fill="none" stroke="#fff" stroke-width="2"/>`,
  lines(
    'M9.500 16.500h5M10.500 14.500c0-1.500-2-2.200-2-4.500a3.500 3.500 0 017 0c0 2.300-2 3-2 4.500z',
    '#fff',
    1.5,
  ),
  `${lines('M9 11V9a3 3 0 016 0v2', '#fff', 1.8)}<rect x="7.500" y="11" width="9" height="6" rx="1" fill="#fff"/>`,
  label('¥', 13),
  lines('M7 8h10v7H7zM7 8l5 4 5-4', '#fff', 1.5),
  `<circle cx="12" cy="9.500" r="2.500" fill="#fff"/><path d="M7.500 17a4.500 4.500 0 019 0z" fill="#fff"/>`,
].map((drawing, i) => disc(colours[i % colours.length], drawing));

const flag = colours.map(colour =>
  picture(
    `${lines('M6 3.500v17', '#697177')}<path d="M6 4.500c4-2 7 2 12.500 0v9c-5.500 2-8.500-2-12.500 0z" fill="${colour}"/>`,
  ),
);
const star = colours.map(colour =>
  picture(
    `<path d="M12 2.500l2.900 6 6.600.900-4.800 4.600 1.200 6.600L12 17.400l-5.900 3.200 1.200-6.600L2.500 9.400l6.600-.900z" fill="${colour}"/>`,
  ),
);

/**
 * Draws calendar sheets. keys and texts go together by index and must be equally long; the key is
 * what a node stores, the text is what the picture shows.
 */
const sheet = (keys: string[], texts: string[], colour: (i: number) => string): Icons =>
  Object.fromEntries(
    keys.map((key, i) => [
      key,
      picture(
        `<rect x="2" y="3" width="20" height="18" rx="4" fill="${colour(i)}"/><path d="M2 8h20" stroke="#fff" stroke-opacity=".5"/>${label(texts[i], 9, '#fff', 14.5)}`,
      ),
    ]),
  );

/**
 * Monday has to come first, since the colour of the weekend is chosen by i < 5.
 */
const days = ['MON', 'TUE', 'WED', 'THUR', 'FRI', 'SAT', 'SUN'];
/**
 * Each quarter has its own colour: January to March take colour index 1, April to June 3, July to
 * September 5 and the rest 7.
 */
const months = ['JAN', 'FEB', 'MAR', 'APR', 'MAY', 'JUN', 'JUL', 'AUG', 'SEP', 'OCT', 'NOV', 'DEC'];
/**
 * 'THUR' becomes 'Thu': the key keeps its four letters, the sheet shows three.
 */
const short = (key: string) => key[0] + key.slice(1, 3).toLowerCase();

export interface IconGroup {
  title: string;
  icons: Icons;
}

/** In the order in which they are offered; the titles are the same in every language. */
export const iconGroups: readonly IconGroup[] = [
  { title: '任务', icons: numbered('task', task) },
  { title: '优先级', icons: numbered('level', level) },
  { title: '表情', icons: numbered('emoji', emoji) },
  { title: '符号', icons: numbered('symbol', symbol) },
  { title: '旗帜', icons: numbered('flag', flag) },
  { title: '星星', icons: numbered('star', star) },
  { title: '星期', icons: sheet(days, days.map(short), i => (i < 5 ? '#3e63dd' : '#e5484d')) },
  { title: '月份', icons: sheet(months, months.map(short), i => colours[Math.floor(i / 3) * 2 + 1]) },
];

/** The pictures that a node may carry, by the key that it stores. */
export const nodeIcons: Readonly<Icons> = Object.assign({}, ...iconGroups.map(({ icons }) => icons));
