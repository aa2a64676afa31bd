import { drawnTreeOf, shadowRootOf } from '../page/dom';
import { type FetchedSheets, type MatchedRule, RuleIndex } from './RuleIndex';

/** The style rules of a page, and of the trees that its elements draw for themselves. */
export class PageRules {
  readonly #page: RuleIndex;
  readonly #drawn = new Map<ShadowRoot, RuleIndex>();

  constructor(document: Document, fetched?: FetchedSheets) {
    this.#page = new RuleIndex(document, fetched);
  }

  /** The rules that match the element, and those for its generated content, the weaker of equals first. */
  getCss(element: Element): MatchedRule[] {
    const around = drawnTreeOf(element);
    const own = (around ? this.#of(around) : this.#page).getCss(element);
    const drawn = shadowRootOf(element);
    return drawn ? [...this.#of(drawn).getHostCss(element), ...own] : own;
  }

  /** Leaves the page's sheets as they were. */
  end(): void {
    this.#page.end();
    for (const rules of this.#drawn.values()) rules.end();
  }

  #of(tree: ShadowRoot): RuleIndex {
    let rules = this.#drawn.get(tree);
    if (!rules) {
      rules = new RuleIndex(tree);
      this.#drawn.set(tree, rules);
    }
    return rules;
  }
}
