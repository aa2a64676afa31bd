export type Heading = 'h1' | 'h2' | 'h3';

const mark = '[、，）,.)]';
const number = '[0-9]{1,2}';

/** How the numbers of sections look, the most particular first. */
const numberings: [Heading, string[]][] = [
  ['h3', [`${number}\\.${number}\\.${number}`]],
  ['h2', [`${number}${mark}`, `[a-z]${mark}`, `${number}\\.${number}`]],
  ['h1', [`[一二三四五六七八九十]{1,2}${mark}`, `[A-Z]${mark}`]],
];

/** The heading that a text is by its number; a bracket may stand before that. */
export const headingOf = (text: string): Heading | undefined =>
  numberings.find(([, patterns]) => patterns.some(pattern => new RegExp(`^\\W?${pattern}`).test(text)))?.[0];
