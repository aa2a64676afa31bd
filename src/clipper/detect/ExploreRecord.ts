/** What exploration found out about one element, and what scoring adds to it. */
export class ExploreRecord {
  _is__container = false;
  _is__candidate = false;
  _is__bad = false;
  _is__link = false;
  _is__link_skip = false;
  _is__image_large = false;
  _is__image_medium = false;
  _is__image_small = false;
  _is__image_skip = false;
  _is__unskippable = false;

  _length__plain_text = 0;
  _count__plain_words = 0;
  _length__links_text = 0;
  _count__links_words = 0;
  _length__all_text = 0;
  _count__all_words = 0;
  _count__links = 0;
  _count__links_skip = 0;
  _count__images_large = 0;
  _count__images_medium = 0;
  _count__images_small = 0;
  _count__images_skip = 0;
  _count__containers = 0;
  _count__candidates = 0;

  /** The number of the last node below this one: its descendants are those between the two. */
  __last_index = 0;

  constructor(
    readonly __node: Element,
    /** The node's number in document order. */
    readonly __index: number,
    /** Text outside links, and candidates, that end before this node begins. */
    readonly _length__above_plain_text: number,
    readonly _count__above_plain_words: number,
    readonly _count__above_candidates: number,
  ) {}
}

export interface ExploreResult {
  _candidates: Candidate[];
  _links: ExploreRecord[];
}

export type Details = Record<string, number>;

export interface Candidate extends ExploreRecord {
  /** Candidates inside this one that hold none themselves. */
  _count__pieces?: number;
  _array__pieces?: Candidate[];
  __candidate_details?: Details;
  /** Newest value first. */
  __points_history?: number[];
  __points?: number;
  __second_length__above_plain_text?: number;
  __second_count__above_plain_words?: number;
  __candidate_details_second?: Details;
  __points_history_second?: number[];
  __points_second?: number;
  __points_history_final?: number[];
  __points_final?: number;
}
