import { numberedLevel } from '../../../common/text/headingPatterns';

export type Heading = 'h1' | 'h2' | 'h3';

/** The heading that a text is by its number; a bracket may stand before that. */
export function headingOf(text: string): Heading | undefined {
  const level = numberedLevel(text);
  return level ? (`h${level}` as Heading) : undefined;
}
