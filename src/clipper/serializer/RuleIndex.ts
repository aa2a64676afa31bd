import {
  computedStyleOf,
  documentOf,
  getAttribute,
  matches,
  nodeName,
  queryAll,
  styleSheetsOf,
} from '../page/dom';
import { splitOutside } from './cssText';
import { getSelectorSpecificity, namesIn, splitSelectorList } from './selectors';
import { isSwitchedOff, mediaMatch } from './sheetState';

/** A rule with declarations: a style rule, or declarations that stand between the rules nested in one. */
export type DeclaringRule = Pick<CSSStyleRule, 'style' | 'parentStyleSheet'>;

export type PseudoElement = 'before' | 'after';

interface IndexedSelector {
  rule: DeclaringRule;
  /** The rule's place among all rules of the page. */
  order: number;
  text: string;
  specificity: number;
  layer: number;
  pseudo?: PseudoElement;
  sign?: string;
  classes: string[];
}

export interface MatchedRule {
  rule: DeclaringRule;
  /** The highest specificity among the rule's selectors that match. */
  score: number;
  /** The number of the rule's cascade layer; rules outside layers, which win over all of them, have 0. */
  layer: number;
  pseudo?: PseudoElement;
}

type AnyRule = CSSRule & {
  selectorText?: string;
  style?: CSSStyleDeclaration;
  cssRules?: CSSRuleList;
  media?: MediaList;
  conditionText?: string;
  styleSheet?: CSSStyleSheet | null;
  layerName?: string | null;
  nameList?: readonly string[];
  name?: string;
};

interface Context {
  /** The selector that `&` stands for. */
  parent: string;
  layer: string;
  /** A custom property that only the elements have for which the block around the rule holds. */
  sign?: string;
  /** The block is a scope: it holds below its root, and for the root itself where a selector names it. */
  isScope?: boolean;
}

/** A block whose condition the view works out for each element, and tells nobody. */
type ElementBlock = CSSGroupingRule & { start?: string | null };
const elementBlocks = new Set(['CSSContainerRule', 'CSSScopeRule']);

const pseudoElement = /::?(before|after)$/i;
const otherPseudoElement = /::|:first-(?:line|letter)$/i;
const classesOf = (element: Element) =>
  (getAttribute(element, 'class') ?? '').toLowerCase().split(/\s+/).filter(Boolean);
const kindOf = (rule: CSSRule) => Object.prototype.toString.call(rule).slice(8, -1);

let signs = 0;
const holds = (element: Element, sign: string) => computedStyleOf(element).getPropertyValue(sign) !== '';

/** What the host has fetched of the page's sheets, where that stands apart from the page's own list. */
export interface FetchedSheets {
  /** Imports whose rules stand in the page once more, as `style` elements. */
  replacedImports?: ReadonlySet<unknown>;
  /** Sheets without an element, by the node in front of whose sheet they count. */
  standIns?: ReadonlyMap<Node | null, CSSStyleSheet[]>;
}

/**
 * The page's style rules that apply in this view, found by the id, class or tag that their selectors
 * end in: a page has thousands of rules, and few of them can match an element.
 */
export class RuleIndex {
  /** Rules for the element that a tree belongs to, with what they ask of it. */
  readonly #host: [selector: string, matched: MatchedRule][] = [];
  readonly #selectors = new Map<string, IndexedSelector[]>();
  readonly #layers = new Map<string, number>();
  /** The classes that elements of the tree have: most rules of a page are for others. */
  #classes?: Set<string>;
  readonly #signed: [block: ElementBlock, rule: CSSRule][] = [];
  #order = 0;

  constructor(
    private readonly tree: Document | ShadowRoot,
    private readonly fetched: FetchedSheets = {},
  ) {
    const sheets = styleSheetsOf(tree as Document);
    const { standIns } = fetched;
    const top: Context = { parent: '', layer: '' };
    for (const sheet of sheets) {
      for (const standIn of standIns?.get(sheet.ownerNode) ?? []) this.#addSheet(standIn, top);
      this.#addSheet(sheet, top);
    }
    for (const sheet of [...(standIns?.get(null) ?? []), ...(tree.adoptedStyleSheets ?? [])]) {
      this.#addSheet(sheet, top);
    }
  }

  /** The rules that match the element, and those for its generated content, in the order of the page. */
  getCss(element: Element): MatchedRule[] {
    this.#classes ??= new Set(Array.from(queryAll(this.tree as Document, '*')).flatMap(classesOf));
    const known = this.#classes;
    const own = new Set(classesOf(element));
    // The page may have given it others since.
    for (const name of own) known.add(name);
    const found = new Map<string, MatchedRule & { order: number }>();
    const look = (key: string) => {
      for (const selector of this.#selectors.get(key) ?? []) {
        if (!selector.classes.every(name => known.has(name))) continue;
        const { rule, order, text, specificity, layer, pseudo, sign } = selector;
        const name = pseudo ? order + pseudo : String(order);
        const earlier = found.get(name);
        if (earlier && earlier.score >= specificity) continue;
        if (this.#matches(element, text, rule) && (!sign || holds(element, sign)))
          found.set(name, { rule, order, score: specificity, layer, pseudo });
      }
    };
    look('');
    look(nodeName(element).toLowerCase());
    const id = getAttribute(element, 'id');
    if (id) look(`#${id.toLowerCase()}`);
    for (const name of own) look(`.${name}`);
    return [...found.values()].sort((a, b) => a.order - b.order);
  }

  /** The tree's rules for the element around it. Those of the page, by which it looks as it does there, are stronger. */
  getHostCss(host: Element): MatchedRule[] {
    return this.#host.filter(([selector]) => matches(host, selector)).map(([, matched]) => matched);
  }

  /** Takes out of the page's sheets what was put into them. */
  end(): void {
    for (const [block, rule] of this.#signed.splice(0)) {
      const place = Array.from(block.cssRules).indexOf(rule);
      if (place >= 0) block.deleteRule(place);
    }
  }

  /** Rules of a block that holds for some elements only: a rule beside them says for which. */
  #addElementBlock(block: ElementBlock, context: Context): void {
    // The views that lack this have no such blocks, but for a few versions.
    if (typeof CSS.registerProperty !== 'function') return;
    const sign = `--corvanta-holds-${signs++}`;
    try {
      CSS.registerProperty({ name: sign, syntax: '*', inherits: false });
    } catch {
      // An earlier clip of the page has made it known.
    }
    const isScope = block.start !== undefined;
    this.#addRules(block.cssRules, { ...context, parent: block.start ?? context.parent, sign, isScope });
    const everything = context.parent && !isScope ? ':is(&, & *)' : '*';
    const place = block.insertRule(`${everything}{${sign}:1!important}`, block.cssRules.length);
    this.#signed.push([block, block.cssRules[place]]);
  }

  #matches(element: Element, selector: string, rule: DeclaringRule): boolean {
    try {
      return matches(element, selector);
    } catch {
      const { selectorText } = rule as Partial<CSSStyleRule>;
      console.warn(`Couldn't match against selector ${selector} in: ${selectorText}`);
      return false;
    }
  }

  #usable(media: MediaList | undefined): boolean {
    return mediaMatch(media?.mediaText ?? '', documentOf(this.tree));
  }

  #addSheet(sheet: CSSStyleSheet, context: Context): void {
    if (isSwitchedOff(sheet) || !this.#usable(sheet.media)) return;
    let rules: CSSRuleList;
    try {
      rules = sheet.cssRules;
    } catch {
      // The page may not read a sheet of another origin.
      return;
    }
    this.#addRules(rules, context);
  }

  #addRules(rules: CSSRuleList, context: Context): void {
    for (const rule of rules as Iterable<AnyRule>) {
      const kind = kindOf(rule);
      if (kind === 'CSSStyleRule') {
        // Asked of an element, `:scope` is that element.
        const written = rule.selectorText!.replace(/:scope(?![-\w])/gi, context.sign ? '&' : ':root');
        const selector = splitOutside(written, '&', true).join(`:is(${context.parent || ':root'})`);
        const isRoot = context.isScope && written.includes('&');
        this.#addRule(rule as DeclaringRule, selector, isRoot ? { ...context, sign: undefined } : context);
        if (rule.cssRules?.length) this.#addRules(rule.cssRules, { ...context, parent: selector });
      } else if (kind === 'CSSNestedDeclarations') {
        this.#addRule(rule as DeclaringRule, context.parent, context);
      } else if (kind === 'CSSImportRule') {
        if (!rule.styleSheet || this.fetched.replacedImports?.has(rule) || !this.#usable(rule.media))
          continue;
        const layer = rule.layerName == null ? context.layer : this.#layer(context, rule.layerName);
        this.#addSheet(rule.styleSheet, { ...context, layer });
      } else if (kind === 'CSSLayerStatementRule') {
        for (const name of rule.nameList ?? []) this.#layer(context, name);
      } else if (kind === 'CSSLayerBlockRule') {
        this.#addRules(rule.cssRules!, { ...context, layer: this.#layer(context, rule.name ?? '') });
      } else if (elementBlocks.has(kind)) {
        this.#addElementBlock(rule as unknown as ElementBlock, context);
      } else if (kind === 'CSSMediaRule' ? this.#usable(rule.media) : kind === 'CSSSupportsRule') {
        if (kind === 'CSSMediaRule' || CSS.supports(rule.conditionText!))
          this.#addRules(rule.cssRules!, context);
      }
    }
  }

  /** The full name of a layer, which takes its place among the layers when it is first named. */
  #layer({ layer }: Context, name: string): string {
    const full = `${layer}${layer && '.'}${name || `(${this.#order})`}`;
    if (!this.#layers.has(full)) this.#layers.set(full, this.#layers.size + 1);
    return full;
  }

  #addRule(rule: DeclaringRule, selectors: string, context: Context): void {
    const order = this.#order++;
    const layer = this.#layers.get(context.layer) ?? 0;
    for (const written of splitSelectorList(selectors)) {
      const pseudo = pseudoElement.exec(written)?.[1].toLowerCase() as PseudoElement | undefined;
      const text = pseudo ? written.replace(pseudoElement, '') : written;
      // What is written for the pseudo-element of every element is no content of any.
      if (!text || /[\s>+~]$/.test(text) || otherPseudoElement.test(text)) continue;
      const host = /^:host(?:\((.+)\))?$/i.exec(text);
      if (host) {
        this.#host.push([host[1] ?? '*', { rule, score: 0, layer: 1, pseudo }]);
        continue;
      }
      const { key, classes } = namesIn(text);
      const specificity = getSelectorSpecificity(written);
      const selector = { rule, order, text, specificity, layer, pseudo, sign: context.sign, classes };
      const others = this.#selectors.get(key);
      if (others) others.push(selector);
      else this.#selectors.set(key, [selector]);
    }
  }
}
