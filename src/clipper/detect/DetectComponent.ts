/*
 * Sets out the types that article detection and its callers share. A DetectRequest goes in and is
 * extended in place to a DetectComponent, whose settings, state and operations sit on one object,
 * so that helpers such as buildMarkup can ask for just the members they use. The outcome is a
 * DetectResult, handed to the finished callback.
 */
import type { QueryLib, Selection } from '../queryLib/queryLib';
import type { Candidate, Details, ExploreRecord, ExploreResult } from './ExploreRecord';
import type { ParseOptions } from './parseOptions';

export interface DetectResult {
  /** The article's markup, its title block first when a title was found. */
  _html: string;
  _title: string;
  _language: 'general' | 'cjk';
  _rtl: boolean;
  _rtl_maybe: boolean;
  /** The nodes kept from above the target, in document order, then the target. */
  _elements: Node[];
}

export interface FindInPageResult {
  _html: string;
  _links: ExploreRecord[];
  _targetCandidate: Candidate;
  /** The winner of the first scoring pass. */
  _firstCandidate: Candidate;
}

/**
 * In buildMarkup, above-the-target is the stricter mode: images need to be large, some tags are
 * ignored, and no block is spared for its share of the target's text, as no target is measured.
 */
export type MarkupMode = 'the-target' | 'above-the-target';

/** What the caller hands over; construction turns the same object into the component. */
export interface DetectRequest {
  callbacks: { finished(result: DetectResult): void };
  window: Window;
  queryLib: QueryLib;
  debug?: boolean;
}

export interface DebugTools {
  writeLog(message: unknown): unknown;
  log(...values: unknown[]): unknown;
  debugRemember(key: string, value: unknown): unknown;
  debugOutline(element: Node, category: string, reason: string): unknown;
  debugTimerStart(name: string): unknown;
  /**
   * A measured time may be 0, which is as falsy as false; compare with false itself to tell them
   * apart.
   */
  debugTimerEnd(): number | false;
}

/** The article detection component: its settings, its state and its operations in one object. */
export interface DetectComponent extends DetectRequest, DebugTools {
  /**
   * Optional in the request but required here, so construction has to fill it in.
   */
  debug: boolean;
  document: Document;
  $window: Selection;
  $document: Selection;
  /**
   * For cjk, buildMarkup also spares link lists and floating boxes above 195 characters instead of
   * 390, and asks a block to keep a tenth of its text instead of half.
   */
  language: 'general' | 'cjk';
  rtl: boolean;
  maybeRTL: boolean;
  parseOptions: ParseOptions;
  articleTitleMarker__start: string;
  articleTitleMarker__end: string;
  articleTitle: string;
  nextPage__firstFragment__firstPage: string;
  nextPage__firstFragment__lastPage: string;
  nextPage__firstLinks: ExploreRecord[];
  debugRemembered: Record<string, unknown>;
  debugTimers: { name: string; start: number }[];

  start(): void;
  detectLanguage(): void;
  makeRTL(): void;
  makeNotRTL(): void;
  rand(low: number, high: number): number;

  getContent__findInPage(pageWindow: Window): FindInPageResult;
  /**
   * The literal true selects the overload that gives the root's record, or undefined if there is
   * none. A variable typed as plain boolean matches neither overload.
   */
  getContent__exploreNodeAndGetStuff(node: Node, justExploring: true): ExploreRecord | undefined;
  getContent__exploreNodeAndGetStuff(node: Node, justExploring?: false): ExploreResult;
  getContent__buildHTMLForNode(node: Node, mode: MarkupMode): string;

  getContent__processCandidates__first(candidates: Candidate[]): Candidate[];
  getContent__processCandidates__second(ranking: Candidate[]): Candidate[];
  getContent__computeDetailsForCandidate__first(candidate: Candidate, reference: Candidate): Details;
  getContent__computeDetailsForCandidate__second(candidate: Candidate, reference: Candidate): Details;
  getContent__computePointsForCandidate__first(candidate: Candidate, reference: Candidate): number[];
  getContent__computePointsForCandidate__second(candidate: Candidate, reference: Candidate): number[];
  getContent__computePointsForCandidate__third(candidate: Candidate, reference: Candidate): number[];
  /**
   * Returns nothing, so a new value can reach the caller through history, the one argument that
   * can be changed in place.
   */
  getContent__computePointsForCandidate__do(
    keep: number,
    power: number,
    ratio: number,
    history: number[],
  ): void;

  getContent__find__hasIsolatedTitleInHTML(markup: string): boolean;
  getContent__find__isolateTitleInHTML(markup: string, documentTitle: string): string;
  getContent__find__getIsolatedTitleInHTML(markup: string): string;
  getContent__find__isolateTitleInHTML__balanceDivsAtStart(markup: string): string;
  getContent__find__isolateTitleInHTML__balanceDivsAtStart__substrCount(
    haystack: string,
    needle: string,
    offset?: number,
    length?: number,
  ): number | false;

  measureText__getTextLength(text: string): number;
  measureText__getWordCount(text: string): number;
  levenshteinDistance(first: string, second: string): number;
  nextPage__getFirstFragment(markup: string): string;
  isNodeHidden(node: Node, tag: string): boolean;
  escape_html(text: string): string;
}

/**
 * The path has to lead to the module that declares ClipperGlobals, or the two interfaces don't
 * merge.
 */
declare module '../page/clipperWindow' {
  interface ClipperGlobals {
    /**
     * Callers have to check twice: the initializer may not be there, and it may answer false.
     */
    initLuzentaComponent__detect?: (request?: DetectRequest) => DetectComponent | false;
  }
}
