/*
 * Scores candidates for being the article by their text, links, images and place, in two passes.
 * rankFirst measures them against the first one in document order, then rankSecond measures the
 * winner and the candidates inside it against that winner. Each pass stores its ratios on the
 * candidate, starts from a base of points and changes it step by step through adjust, keeping a
 * history with the newest value in front. The second pass depends on the first: it takes its base
 * from the end of the first history and reuses some of the first ratios.
 */
import { sumOf } from '../page/sumOf';
import type { DetectComponent } from './DetectComponent';
import type { Candidate, Details } from './ExploreRecord';

type Language = DetectComponent['language'];

const lineLength = 65;

/** A page with more plain text than this is judged more strictly. */
const reallyBigLines = 250;

/** The text above counts half, and its other half the less the more candidates stand there. */
function aboveShare(amount: number, candidatesAbove: number): number {
  // For an amount of 100, up to four candidates above give (100 + 100 / 2) / 2 = 75, and ten give
  // (100 + 100 / 5) / 2 = 60.
  return (amount + amount / Math.max(2, Math.ceil(candidatesAbove * 0.5))) / 2;
}

/** Puts the next value in front: the share `keep` of the newest, and of the rest what the ratio leaves. */
export function adjust(keep: number, power: number, ratio: number, history: number[]): void {
  // With 1000 points, keep 0.1, power 2 and ratio 0.5 the next value is 100 + 900 * 0.25 = 325. A
  // ratio of 1 changes nothing and 0 leaves the kept share. So does a negative ratio; without the
  // check an even power would turn it into a positive factor.
  const value = history[0];
  const kept = value * keep;
  history.unshift(ratio < 0 ? kept : kept + (value - kept) * ratio ** power);
}

type Step = [keep: number, power: number, ratio: number];

/**
 * Changes and returns the history it is given; each step builds on the value the one before it put
 * in front.
 */
function pointsAfter(history: number[], steps: Step[]): number[] {
  for (const [keep, power, ratio] of steps) adjust(keep, power, ratio, history);
  return history;
}

/**
 * A bad candidate gets no ratios, which fits the points functions: they return [0] for it before
 * reading any. The ratio of pieces is added by rankFirst, which counts them. Totals of links,
 * candidates and containers are raised by one, so a page without any divides by 1, not by 0.
 */
export function detailsFirst(candidate: Candidate, reference: Candidate): Details {
  if (candidate._is__bad) return {};
  const c = candidate;
  const m = reference;
  const above = aboveShare(c._length__above_plain_text, c._count__above_candidates);
  const aboveWords = aboveShare(c._count__above_plain_words, c._count__above_candidates);
  // 1950 characters make 30 lines, thus 10 paragraphs of three lines and 6 of five.
  const lines = c._length__plain_text / lineLength;
  return {
    _count__lines_of_65_characters: lines,
    _count__paragraphs_of_3_lines: lines / 3,
    _count__paragraphs_of_5_lines: lines / 5,
    _count__paragraphs_of_50_words: c._count__plain_words / 50,
    _count__paragraphs_of_80_words: c._count__plain_words / 80,
    _ratio__length__plain_text_to_total_plain_text: c._length__plain_text / m._length__plain_text,
    _ratio__count__plain_words_to_total_plain_words: c._count__plain_words / m._count__plain_words,
    _ratio__length__links_text_to_plain_text: c._length__links_text / c._length__plain_text,
    _ratio__count__links_words_to_plain_words: c._count__links_words / c._count__plain_words,
    _ratio__length__links_text_to_all_text: c._length__links_text / c._length__all_text,
    _ratio__count__links_words_to_all_words: c._count__links_words / c._count__all_words,
    _ratio__length__links_text_to_total_links_text: c._length__links_text / (m._length__links_text + 1),
    _ratio__count__links_words_to_total_links_words: c._count__links_words / (m._count__links_words + 1),
    _ratio__count__links_to_total_links: c._count__links / (m._count__links + 1),
    _ratio__count__links_to_plain_words: (c._count__links * 2) / c._count__plain_words,
    _ratio__length__above_plain_text_to_total_plain_text: above / m._length__plain_text,
    _ratio__count__above_plain_words_to_total_plain_words: aboveWords / m._count__plain_words,
    _ratio__count__candidates_to_total_candidates: c._count__candidates / (m._count__candidates + 1),
    _ratio__count__containers_to_total_containers: c._count__containers / (m._count__containers + 1),
  };
}

/**
 * Expects rankSecond to have set the two second amounts of text above, which leave out what stands
 * above the winner; a missing one counts as 0.
 */
export function detailsSecond(candidate: Candidate, winner: Candidate): Details {
  if (candidate._is__bad) return {};
  const c = candidate;
  const m = winner;
  const candidatesAbove = c._count__above_candidates - m._count__above_candidates;
  const above = aboveShare(c.__second_length__above_plain_text ?? 0, candidatesAbove);
  const aboveWords = aboveShare(c.__second_count__above_plain_words ?? 0, candidatesAbove);
  // A quarter of the winner's parts is free: of 10, a candidate with 2 gets 0 and one with all 10
  // gets 7.5 / 11, about 0.68.
  const spread = (own: number, all: number) => Math.max(0, own - 0.25 * all) / (all + 1);
  return {
    _ratio__length__plain_text_to_total_plain_text: c._length__plain_text / m._length__plain_text,
    _ratio__count__plain_words_to_total_plain_words: c._count__plain_words / m._count__plain_words,
    _ratio__length__links_text_to_all_text: c._length__links_text / c._length__all_text,
    _ratio__count__links_words_to_all_words: c._count__links_words / c._count__all_words,
    _ratio__length__links_text_to_total_links_text: c._length__links_text / (m._length__links_text + 1),
    _ratio__count__links_words_to_total_links_words: c._count__links_words / (m._count__links_words + 1),
    _ratio__count__links_to_total_links: c._count__links / (m._count__links + 1),
    _ratio__count__links_to_plain_words: (c._count__links * 2) / c._count__plain_words,
    _ratio__length__above_plain_text_to_total_plain_text: above / m._length__plain_text,
    _ratio__count__above_plain_words_to_total_plain_words: aboveWords / m._count__plain_words,
    _ratio__length__above_plain_text_to_plain_text: above / c._length__plain_text,
    _ratio__count__above_plain_words_to_plain_words: aboveWords / c._count__plain_words,
    _ratio__count__candidates_to_total_candidates: spread(c._count__candidates, m._count__candidates),
    _ratio__count__containers_to_total_containers: spread(c._count__containers, m._count__containers),
    _ratio__count__pieces_to_total_pieces: spread(c._count__pieces ?? 0, m._count__pieces ?? 0),
  };
}

/** Text spread over many smaller parts counts less: what the base divided by each part count leaves. */
function spreadParts(c: Candidate, least: number, leastContainers: number): [number, number, number] {
  // The results serve as divisors, so the least values keep them above zero when a count is 0.
  // With least values 5 and 10, counts of 40 pieces, 12 candidates and 8 containers give 10, 5 and
  // 10.
  return [
    Math.max(least, Math.ceil((c._count__pieces ?? 0) * 0.25)),
    Math.max(least, Math.ceil(c._count__candidates * 0.25)),
    Math.max(leastContainers, Math.ceil(c._count__containers * 0.25)),
  ];
}

/**
 * Reads the ratio of pieces from the candidate's details, so rankFirst has to fill that in before.
 * The returned history has the result in front and the base at its end.
 */
export function pointsFirst(candidate: Candidate, reference: Candidate, language: Language): number[] {
  if (candidate._is__bad) return [0];
  const d = candidate.__candidate_details as Details;
  // For 1950 characters and 240 words without images this is 1000 * (10 + 1.5 * 6 + 4.8 + 1.5 * 3)
  // = 28300. A large image adds 3000, a small or skipped one takes 500 away.
  const base =
    1000 *
    (d._count__paragraphs_of_3_lines +
      1.5 * d._count__paragraphs_of_5_lines +
      d._count__paragraphs_of_50_words +
      1.5 * d._count__paragraphs_of_80_words +
      3 * candidate._count__images_large -
      0.5 * (candidate._count__images_skip + candidate._count__images_small));
  if (base < 0) return [0];

  const [pieces, candidates, containers] = spreadParts(candidate, 5, 10);
  const spread = (3 * base + base / pieces + base / candidates + base / containers) / 6;
  const big = reference._length__plain_text / lineLength > reallyBigLines;
  // The share a step leaves even when its ratio of links is 1: cjk text then loses a quarter,
  // other text half.
  const links = language === 'cjk' ? 0.75 : 0.5;
  const text = d._ratio__length__plain_text_to_total_plain_text;
  const words = d._ratio__count__plain_words_to_total_plain_words;
  const above = 1 - d._ratio__length__above_plain_text_to_total_plain_text;
  const aboveWords = 1 - d._ratio__count__above_plain_words_to_total_plain_words;
  // The steps start from the spread value; the base behind it stays last, where firstBase reads
  // it. On a big page, text and position count again with higher powers: at half of the text,
  // power 2 leaves 0.325 of the points and power 4 then 0.156 of those.
  return pointsAfter(
    [spread, base],
    [
      [0.1, 2, text],
      [0.1, 2, words],
      ...(big
        ? ([
            [0.1, 4, text],
            [0.1, 4, words],
          ] as Step[])
        : []),
      [0.1, 5, above],
      [0.1, 5, aboveWords],
      ...(big
        ? ([
            [0.1, 10, above],
            [0.1, 10, aboveWords],
          ] as Step[])
        : []),
      [0.75, 1, 1 - d._ratio__length__links_text_to_total_links_text],
      [0.75, 1, 1 - d._ratio__count__links_words_to_total_links_words],
      [0.75, 1, 1 - d._ratio__count__links_to_total_links],
      [links, 1, 1 - d._ratio__length__links_text_to_plain_text],
      [links, 1, 1 - d._ratio__count__links_words_to_plain_words],
      [links, 1, 1 - d._ratio__length__links_text_to_all_text],
      [links, 1, 1 - d._ratio__count__links_words_to_all_words],
      [links, 1, 1 - d._ratio__count__links_to_plain_words],
      [0.75, 1, 1 - d._ratio__count__candidates_to_total_candidates],
      [0.75, 1, 1 - d._ratio__count__containers_to_total_containers],
      [0.75, 1, 1 - d._ratio__count__pieces_to_total_pieces],
    ],
  );
}

/**
 * The last entry is the base pointsFirst started from, or the single 0 it returned.
 */
const firstBase = (candidate: Candidate): number => candidate.__points_history?.slice(-1)[0] ?? 0;

function spreadBase(base: number, parts: [number, number, number]): number {
  // Divisors of 5, 5 and 10 leave 4 / 9 of the base; 2, 2 and 4 leave 5.5 / 9.
  return (3 * base + sumOf(parts, part => (2 * base) / part)) / 9;
}

/**
 * Needs the first history and both sets of ratios, and starts again from the first base, not from
 * the first result. The ratios of links to plain text come from the first set, as detailsSecond
 * does not compute them.
 */
export function pointsSecond(candidate: Candidate, language: Language): number[] {
  if (candidate._is__bad) return [0];
  const one = candidate.__candidate_details as Details;
  const two = candidate.__candidate_details_second as Details;
  const base = firstBase(candidate);
  const above = language === 'cjk' ? 0.5 : 0.1;
  const links = language === 'cjk' ? 0.75 : 0.5;
  return pointsAfter(
    [spreadBase(base, spreadParts(candidate, 5, 10)), base],
    [
      [0.5, 1, two._ratio__length__plain_text_to_total_plain_text],
      [0.5, 1, two._ratio__count__plain_words_to_total_plain_words],
      [above, 1, 1 - two._ratio__length__above_plain_text_to_total_plain_text],
      [above, 1, 1 - two._ratio__count__above_plain_words_to_total_plain_words],
      [above, 1, 1 - two._ratio__length__above_plain_text_to_plain_text],
      [above, 1, 1 - two._ratio__count__above_plain_words_to_plain_words],
      [0.75, 1, 1 - two._ratio__count__links_to_total_links],
      [0.75, 1, 1 - two._ratio__length__links_text_to_total_links_text],
      [0.75, 1, 1 - two._ratio__count__links_words_to_total_links_words],
      [links, 1, 1 - one._ratio__length__links_text_to_plain_text],
      [links, 1, 1 - one._ratio__count__links_words_to_plain_words],
      [links, 1, 1 - two._ratio__length__links_text_to_all_text],
      [links, 1, 1 - two._ratio__count__links_words_to_all_words],
      [links, 1, 1 - two._ratio__count__links_to_plain_words],
      [0.1, 2, 1 - two._ratio__count__candidates_to_total_candidates],
      [0.1, 2, 1 - two._ratio__count__containers_to_total_containers],
      [0.1, 2, 1 - two._ratio__count__pieces_to_total_pieces],
    ],
  );
}

/**
 * Needs the same stored values as pointsSecond but ignores the language. The smaller least
 * divisors, 2 and 4, let a candidate with few parts keep more of the base, and the text above
 * counts through both sets of ratios.
 */
export function pointsThird(candidate: Candidate): number[] {
  if (candidate._is__bad) return [0];
  const one = candidate.__candidate_details as Details;
  const two = candidate.__candidate_details_second as Details;
  const base = firstBase(candidate);
  return pointsAfter(
    [spreadBase(base, spreadParts(candidate, 2, 4)), base],
    [
      [0.75, 1, two._ratio__length__plain_text_to_total_plain_text],
      [0.75, 1, two._ratio__count__plain_words_to_total_plain_words],
      [0.5, 1, 1 - one._ratio__length__above_plain_text_to_total_plain_text],
      [0.5, 1, 1 - one._ratio__count__above_plain_words_to_total_plain_words],
      [0.1, 1, 1 - two._ratio__length__above_plain_text_to_total_plain_text],
      [0.1, 1, 1 - two._ratio__count__above_plain_words_to_total_plain_words],
      [0.1, 1, 1 - two._ratio__length__above_plain_text_to_plain_text],
      [0.1, 1, 1 - two._ratio__count__above_plain_words_to_plain_words],
      [0.5, 1, 1 - one._ratio__length__links_text_to_all_text],
      [0.5, 1, 1 - one._ratio__count__links_words_to_all_words],
      [0.5, 1, 1 - one._ratio__length__links_text_to_plain_text],
      [0.5, 1, 1 - one._ratio__count__links_words_to_plain_words],
      [0.5, 1, 1 - one._ratio__count__links_to_plain_words],
      [0.5, 1, 1 - one._ratio__count__candidates_to_total_candidates],
      [0.5, 1, 1 - one._ratio__count__containers_to_total_containers],
      [0.5, 1, 1 - one._ratio__count__pieces_to_total_pieces],
    ],
  );
}

const inDocumentOrder = (a: Candidate, b: Candidate) => a.__index - b.__index;

/** The first position in a list in document order whose node comes after `index`. */
function firstAfter(list: readonly Candidate[], index: number): number {
  // The list must be sorted by __index. For indexes 3, 7 and 9, an index of 7 gives position 2,
  // and an index of 9 gives 3, the length of the list.
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (list[middle].__index > index) high = middle;
    else low = middle + 1;
  }
  return low;
}

type Scorer = Pick<DetectComponent, 'language' | 'debug' | 'log'>;

/** Ranks all candidates against the whole page. */
export function rankFirst(component: Scorer, candidates: Candidate[]): Candidate[] {
  if (candidates.length === 0) return candidates;
  // Sorts the caller's own array. The order makes the first candidate the reference, and filter
  // carries it over to pieces, where firstAfter relies on it.
  candidates.sort(inDocumentOrder);
  const reference = candidates[0];
  if (component.debug) component.log('should be body', reference.__node);
  const pieces = candidates.filter(candidate => candidate._count__candidates === 0);

  for (const candidate of candidates) {
    // Takes the pieces after the candidate's own index up to its last one: for a candidate from 4
    // to 9 and pieces at 2, 5, 8 and 12, from is 1 and to is 3, so it has 2.
    const from = firstAfter(pieces, candidate.__index);
    const to = firstAfter(pieces, candidate.__last_index);
    candidate._count__pieces = to - from;
    candidate._array__pieces = component.debug ? pieces.slice(from, to) : [];
    candidate.__candidate_details = detailsFirst(candidate, reference);
    // The loop begins with the reference, so its count of pieces is set before it is used as a
    // divisor.
    candidate.__candidate_details._ratio__count__pieces_to_total_pieces =
      candidate._count__pieces / ((reference._count__pieces ?? 0) + 1);
    candidate.__points_history = pointsFirst(candidate, reference, component.language);
    candidate.__points = candidate.__points_history[0];
  }
  return candidates.sort((a, b) => (b.__points ?? 0) - (a.__points ?? 0));
}

/** Ranks the winner of the first pass and the candidates inside it. */
export function rankSecond(component: Scorer, ranking: readonly Candidate[]): Candidate[] {
  // The ranking must not be empty. The list itself is only read, but the candidates taken from it
  // are changed.
  const winner = ranking[0];
  const inside = ranking.filter(
    candidate => candidate.__index > winner.__index && candidate.__index <= winner.__last_index,
  );
  const candidates = [winner, ...inside].sort(inDocumentOrder);
  for (const candidate of candidates) {
    // The winner gets 0 here; if it has 700 characters above it, a candidate with 900 gets 200.
    // These amounts must be set before detailsSecond runs, and its ratios before pointsSecond.
    candidate.__second_length__above_plain_text =
      candidate._length__above_plain_text - winner._length__above_plain_text;
    candidate.__second_count__above_plain_words =
      candidate._count__above_plain_words - winner._count__above_plain_words;
    candidate.__candidate_details_second = detailsSecond(candidate, winner);
    candidate.__points_history_second = pointsSecond(candidate, component.language);
    candidate.__points_second = candidate.__points_history_second[0];
  }
  // Equal points keep document order, because sort is stable.
  return candidates.sort((a, b) => (b.__points_second ?? 0) - (a.__points_second ?? 0));
}
