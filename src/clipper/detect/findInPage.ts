/*
 * Finds the article in a window's document and returns its markup. The body is explored once; the
 * candidates found are ranked, and when the best one is a large container a second ranking may put
 * a narrower one in its place. The markup of the winner is then written with the help of the
 * records from that walk, freed of its outer tag and tidied.
 */
import { bodyOf } from '../page/dom';
import { buildMarkup } from './buildMarkup';
import type { DetectComponent, FindInPageResult } from './DetectComponent';
import type { Candidate, ExploreRecord } from './ExploreRecord';
import { explore } from './explore';
import { pointsThird, rankFirst, rankSecond } from './score';

/** The search's result, with the records that exploration made on the way. */
export interface PageSearch extends FindInPageResult {
  records: ReadonlyMap<Node, ExploreRecord>;
}

/** Whether the winner inside the first candidate, with so many lines of text, takes its place. */
function secondWins(ratio: number, lines: number): boolean {
  // The more lines the inner candidate has, the lower the ratio it needs: with 10 lines it must
  // score above the first, with 30 a ratio of 0.95 is enough, and with 60 one of 0.8.
  return (lines < 20 && ratio > 1) || (lines > 20 && ratio > 0.9) || (lines > 50 && ratio > 0.75);
}

function chooseTarget(component: DetectComponent, ranking: Candidate[]): Candidate {
  const first = ranking[0];
  component.debugRemember('Target', 'first');
  // A second ranking is made only where the first candidate holds more than 25 containers and
  // other candidates among them; otherwise it stands.
  const spread =
    first._count__containers > 25 && first._count__candidates > 0 && (first._count__pieces ?? 0) > 0;
  if (!spread) return first;

  component.debugTimerStart('ProcessSecond');
  const secondRanking = rankSecond(component, ranking);
  component.debugRemember('ProcessSecond', `${component.debugTimerEnd()}ms`);
  const second = secondRanking[0];
  if (second === first) return first;

  component.log('First 5 Second Candidates:', ...secondRanking.slice(0, 5));
  component.debugOutline(second.__node, 'target', 'second');
  // Both are scored anew by the same measure, since the ratio below means something only between
  // like scores. The latest score is at the front of the history.
  for (const candidate of [first, second]) {
    candidate.__points_history_final = pointsThird(candidate);
    candidate.__points_final = candidate.__points_history_final[0];
  }
  component.log('The 2 Candidates:', first, second);
  const points = [first.__points_final ?? 0, second.__points_final ?? 0];
  component.debugRemember('PointsFirst', points[0].toFixed(2));
  component.debugRemember('PointsSecond', points[1].toFixed(2));
  const lines = second.__candidate_details?._count__lines_of_65_characters ?? 0;
  if (!secondWins(points[1] / points[0], lines)) return first;
  component.debugRemember('Target', 'second');
  return second;
}

/** Every rule looks at each run of line breaks once, however long it is. */
export function tidyBreaks(markup: string): string {
  // Breaks next to block tags go first, then pairs shrink: five breaks between words become three,
  // as the odd one is left over. The optional tag at the end of a pattern lets it match a run even
  // where no tag follows; the run is then put back whole and passed over, not tried again from its
  // next break.
  return markup
    .replace(/(<(?:blockquote|div|p|td|li)[^>]*>)(?:\s*<br \/>)+/gi, '$1')
    .replace(/(?:<br \/>\s*)+(<\/(?:blockquote|div|p|td|li)>)?/gi, (run, end) => end ?? run)
    .replace(
      /(?:<br \/>\s*)+(<(?:blockquote|div|h\d|ol|p|table|ul|li)[^>]*>)?/gi,
      (run, start) => start ?? run,
    )
    .replace(/(<\/(?:blockquote|div|h\d|ol|p|table|ul|li)>)(?:\s*<br \/>)+/gi, '$1')
    .replace(/(?:<hr \/>\s*<hr \/>\s*)+/gi, '<hr />')
    .replace(/(?:<br \/>\s*<br \/>\s*)+/gi, '<br /><br />');
}

/**
 * Cuts from the first '>' to the last '<'. A lone tag such as `<img />` has nothing between them
 * and gives an empty string, as does empty markup.
 */
function withoutOwnTags(markup: string): string {
  const end = markup.lastIndexOf('<');
  const start = markup.indexOf('>') + 1;
  return end < start ? '' : markup.slice(start, end);
}

/** Finds the article in the window's document and writes its markup. */
export function findInPage(component: DetectComponent, pageWindow: Window): PageSearch {
  const body = bodyOf(pageWindow.document);
  component.debugTimerStart('ExploreAndGetStuff');
  const exploration = explore(component, body, false);
  component.debugRemember('ExploreAndGetStuff', `${component.debugTimerEnd()}ms`);

  component.debugTimerStart('ProcessFirst');
  const ranking = rankFirst(component, exploration._candidates);
  component.debugRemember('ProcessFirst', `${component.debugTimerEnd()}ms`);
  // The walk lists its root at the least, so an empty ranking means that the body itself was
  // skipped.
  if (ranking.length === 0) throw new Error('The page has no body to search for an article');
  const first = ranking[0];
  component.log('First 5 Main Candidates:', ...ranking.slice(0, 5));
  component.debugOutline(first.__node, 'target', 'first');
  const target = chooseTarget(component, ranking);
  if (component.debug) {
    const glow = 'inset 0px 0px 50px rgba(255, 255, 0, 0.95), 0px 0px 50px rgba(255, 255, 0, 0.95)';
    component.queryLib(target.__node).css('box-shadow', glow);
  }

  component.debugTimerStart('BuildHTML');
  const markup = buildMarkup(component, target.__node, 'the-target', exploration.records);
  component.debugRemember('BuildHTML', `${component.debugTimerEnd()}ms`);
  component.debugTimerStart('BuildHTMLPregs');
  // The outer tag goes first, so breaks at the very edge of the article no longer touch it and are
  // shortened only as pairs.
  const html = tidyBreaks(withoutOwnTags(markup));
  component.debugRemember('BuildHTMLPregs', `${component.debugTimerEnd()}ms`);
  // The links are those of the whole body, not just the article's. The two candidates are the same
  // object unless the second ranking won.
  return {
    _html: html,
    _links: exploration._links,
    _targetCandidate: target,
    _firstCandidate: first,
    records: exploration.records,
  };
}
