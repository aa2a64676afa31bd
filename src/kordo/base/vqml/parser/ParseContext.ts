/*
 * Turns a DOM tree into document nodes by a parser's rules, with a stack of contexts for the nodes
 * being read. addAll walks the children, addText and addElement decide what each one is, and
 * insertNode or enter put the result where findPlace finds room. The field open points at the
 * current context; those above it have been left, but become children of their parents only when
 * closeExtra runs, so that has to happen before anything new is added. Lists, items and boxes that
 * a block has broken up are continued through holders. finish comes last, as it closes the whole
 * stack.
 */
import {
  type Attrs,
  type ContentMatch,
  Fragment,
  Mark,
  type MarkType,
  type Node,
  type NodeType,
  type ParseOptions,
  type ResolvedPos,
  type TagParseRule,
} from 'prosemirror-model';
import { strictMatch } from '../../document/placementChecks';
import type { ListRepairingParser } from '../ListRepairingParser';
import { getStyleProperty } from '../styles';
import { repairNestedLists } from './repairNestedLists';

type RuleFields = Omit<TagParseRule, 'tag'> & { clearMark?: (mark: Mark) => boolean };

export interface MarkupParseOptions extends Omit<ParseOptions, 'findPositions'> {
  /** Follow what truly belongs inside a node, instead of all that it tolerates while editing. */
  strict?: boolean;
  /**
   * Asked before the tag rules and wins over them; null leaves the element to them.
   */
  ruleFromNode?: (node: globalThis.Node) => RuleFields | null;
}

const tagSet = (names: string) => new Set(names.split(' '));

/**
 * Consulted for elements that are read transparently and for text in a context without a type.
 * Names are in lower case, so callers convert nodeName first. The strings are joined before they
 * are split: without the space after h2 there would be a name h2h3.
 */
const blockTags = tagSet(
  'address article aside blockquote body canvas dd details div dl fieldset figcaption figure footer form h1 h2 ' +
    'h3 h4 h5 h6 header hgroup hr li main nav noscript ol output p pre section summary table tfoot ul',
);

/** Elements that no rule need name: what they hold is no text of the document. */
const ignoredTags = tagSet(
  'head noscript object script style title template iframe frame frameset noembed noframes',
);

enum Flag {
  keepSpaces = 1,
  keepLines = 2,
  openStart = 4,
  strict = 8,
}

/**
 * True gives 1, which keeps runs of spaces but turns line breaks into spaces; 'full' gives 3 and
 * keeps both; false and undefined give 0, and white space collapses.
 */
const spaceFlags = (preserve: boolean | 'full' | undefined) =>
  (preserve ? Flag.keepSpaces : 0) | (preserve === 'full' ? Flag.keepLines : 0);

/**
 * A node that is still being read: it gathers finished children, and match says what may follow
 * them. With neither type nor match it takes anything.
 */
class NodeContext {
  content: Node[] = [];
  match: ContentMatch | null;
  /** The match of the node around before this one was opened. */
  outerMatch: ContentMatch | null = null;
  /** Something that was read inside had to go outside. */
  left = false;
  /** An empty node with the same attributes, which this one shares. */
  template: Node | null = null;

  constructor(
    readonly type: NodeType | null,
    readonly attrs: Attrs | null,
    readonly marks: readonly Mark[],
    /** Made by a rule, not only to wrap its content: not left without need. */
    readonly solid: boolean,
    match: ContentMatch | null,
    public flags: number,
  ) {
    // With an open start the front of the node may be cut off, so no match is fixed yet;
    // findWrapping settles it at the first child.
    this.match = match ?? (flags & Flag.openStart || !type ? null : this.startMatch(type));
  }

  private startMatch(type: NodeType) {
    return this.flags & Flag.strict ? strictMatch(type) : type.contentMatch;
  }

  /** The types to open so that a node fits here; null when it can't. */
  findWrapping(node: Node | NodeType): readonly NodeType[] | null {
    const type = 'type' in node ? node.type : node;
    if (!this.match) {
      if (!this.type) return [];
      const start = this.startMatch(this.type);
      // What would have to stand before the node counts as cut off at the open start: the match
      // moves past it, but nothing is inserted.
      const fill = start.fillBefore(Fragment.from('type' in node ? node : node.create()));
      if (fill) {
        this.match = start.matchFragment(fill);
      } else {
        const wrapping = start.findWrapping(type);
        if (wrapping) this.match = start;
        return wrapping;
      }
    }
    // An empty answer means that the node fits as it is; null means that no wrapper helps either.
    return this.match!.matchType(type) ? [] : this.match!.findWrapping(type);
  }

  finish(openEnd: boolean): Node | Fragment {
    // Where spaces collapse, those at the end of a node aren't shown: "ab " is cut to "ab", and a
    // text of spaces alone goes whole, because a text node can't be empty.
    if (!(this.flags & Flag.keepSpaces)) {
      const last = this.content[this.content.length - 1];
      const trailing = last?.isText && /[ \t\r\n\f]+$/.exec(last.text!);
      if (trailing) {
        if (last.text!.length === trailing[0].length) this.content.pop();
        else this.content[this.content.length - 1] = last.cut(0, last.text!.length - trailing[0].length);
      }
    }
    let content = Fragment.from(this.content);
    // Children that the content rule still requires are filled in, except at an open end, where a
    // node may stay incomplete.
    if (!openEnd && this.match)
      content = content.append(this.match.fillBefore(Fragment.empty, true) ?? Fragment.empty);
    if (this.template) return this.template.copy(content);
    return this.type ? this.type.create(this.attrs, content, this.marks) : content;
  }

  isInline(dom: globalThis.Node): boolean {
    if (this.type) return this.type.inlineContent;
    if (this.content.length) return this.content[0].isInline;
    return !!dom.parentNode && !blockTags.has(dom.parentNode.nodeName.toLowerCase());
  }
}

/** A list or a box of lines whose element is being read. */
interface ReadHolder {
  /**
   * resume replaces it when the node has ended and goes on, so it has to be looked up again after
   * children were read.
   */
  context: NodeContext;
  /** Of a list's next item. */
  number: number;
}

/**
 * Undefined and null become words that don't parse and give the fallback; "3" and "3a" both give
 * 3.
 */
const wholeNumber = (value: unknown, otherwise: number) => {
  const number = Number.parseInt(String(value), 10);
  return Number.isNaN(number) ? otherwise : number;
};

export class ParseContext {
  private readonly nodes: NodeContext[];
  /**
   * Keyed by DOM element, because several contexts can stand for one element in turn.
   */
  private readonly holders = new Map<Element | null, ReadHolder>();
  private open = 0;
  /**
   * Set while a block element without a node is read into a context without a type: inline content
   * then gets a text block opened for it first.
   */
  private needsBlock = false;

  constructor(
    private readonly parser: ListRepairingParser,
    private readonly options: MarkupParseOptions,
    private readonly isOpen: boolean,
  ) {
    const { topNode, topMatch = null, strict } = options;
    const flags =
      spaceFlags(options.preserveWhitespace) | (isOpen ? Flag.openStart : 0) | (strict ? Flag.strict : 0);
    // An open parse without a top node has no type at the bottom, so finish answers a Fragment
    // instead of a Node.
    const type = topNode ? topNode.type : isOpen ? null : parser.schema.topNodeType;
    this.nodes = [new NodeContext(type, topNode?.attrs ?? null, Mark.none, true, topMatch, flags)];
  }

  private get top(): NodeContext {
    return this.nodes[this.open];
  }

  /**
   * The two numbers are child indexes and the second is excluded: from 1 to 3 reads children 1 and
   * 2. Nodes other than text and elements are passed over.
   */
  addAll(parent: globalThis.Node, marks: readonly Mark[], from = 0, to?: number): void {
    const end = to === undefined ? null : parent.childNodes[to];
    for (
      let dom = from ? parent.childNodes[from] : parent.firstChild;
      dom && dom !== end;
      dom = dom.nextSibling
    ) {
      if (dom.nodeType === 3) this.addText(dom as Text, marks);
      else if (dom.nodeType === 1) this.addElement(dom as HTMLElement, marks);
    }
  }

  private addText(dom: Text, marks: readonly Mark[]): void {
    let value = dom.nodeValue!;
    const { top } = this;
    // Beside blocks, white space only lays the markup out.
    const besideBlocks = top.type
      ? !top.type.inlineContent
      : !(top.flags & Flag.keepLines) && !top.isInline(dom);
    if (besideBlocks && !/[^ \t\r\n\f]/.test(value)) return;
    if (!(top.flags & Flag.keepSpaces)) {
      value = value.replace(/[ \t\r\n\f]+/g, ' ');
      // A space that follows another, a line break or the start of a block isn't shown.
      if (value.startsWith(' ') && this.open === this.nodes.length - 1) {
        // Not reached while left contexts wait above open: they aren't in top.content yet, and the
        // space may well follow one of them.
        const before = top.content[top.content.length - 1];
        const domBefore = dom.previousSibling;
        if (!before || domBefore?.nodeName === 'BR' || (before.isText && /[ \t\r\n\f]$/.test(before.text!)))
          value = value.slice(1);
      }
    } else if (!(top.flags & Flag.keepLines)) value = value.replace(/\r?\n|\r/g, ' ');
    // White space alone is inserted cautiously: it may not climb out of the nearest solid node,
    // and is dropped when it finds no place up to there.
    if (value) this.insertNode(this.parser.schema.text(value), marks, !/\S/.test(value));
  }

  /**
   * The first candidate that passes every test wins. With after, the search begins behind that
   * rule, so that an element can meet a further rule when the first didn't consume it.
   */
  private matchTag(
    dom: HTMLElement,
    after?: TagParseRule,
  ): { rule: TagParseRule; attrs: Attrs | null } | null {
    let started = !after;
    for (const { rule, plain } of this.parser.candidates(dom.nodeName.toLowerCase())) {
      if (!started) {
        started = rule === after;
        continue;
      }
      if (!plain && !dom.matches(rule.tag)) continue;
      if (rule.namespace !== undefined && dom.namespaceURI !== rule.namespace) continue;
      if (rule.context && !this.matchesContext(rule.context)) continue;
      if (!rule.getAttrs) return { rule, attrs: rule.attrs ?? null };
      // A rule can still refuse the element here with false; null or undefined accept it without
      // attributes.
      const attrs = rule.getAttrs(dom);
      if (attrs !== false) return { rule, attrs: attrs ?? null };
    }
    return null;
  }

  private addElement(dom: HTMLElement, marks: readonly Mark[], after?: TagParseRule): void {
    const name = dom.nodeName.toLowerCase();
    // Works on the DOM element itself, so it has to run before the children are read.
    if (name === 'ul' || name === 'ol') repairNestedLists(dom);
    const given = this.options.ruleFromNode?.(dom);
    const match = given ? { rule: given, attrs: given.attrs ?? null } : this.matchTag(dom, after);
    const rule = match?.rule;
    if (rule ? rule.ignore : ignoredTags.has(name)) return;
    if (!rule || rule.skip || rule.closeParent) {
      if (rule?.closeParent) this.open = Math.max(0, this.open - 1);
      const skip = rule?.skip as unknown;
      this.addTransparent(skip instanceof Object ? (skip as HTMLElement) : dom, name, marks, !!rule?.skip);
    } else {
      const inner = this.readStyles(dom, marks, rule.node ? match!.attrs : null);
      if (inner) this.addByRule(dom, rule, match!.attrs, inner);
    }
  }

  /** Reads only what is inside an element; a block element still ends the line before and after it. */
  private addTransparent(dom: HTMLElement, name: string, marks: readonly Mark[], skipped: boolean): void {
    let { top } = this;
    const { needsBlock } = this;
    const block = blockTags.has(name);
    if (block) {
      if (top.content.length && top.content[0].isInline && this.open) {
        this.open--;
        top = this.top;
      }
      if (!top.type) this.needsBlock = true;
    }
    const inner = skipped ? marks : this.readStyles(dom, marks);
    if (inner) this.addAll(dom, inner);
    // If the block ended a line, top is by now the node around that line, so what follows the
    // element isn't added to the old line.
    if (block) this.sync(top);
    this.needsBlock = needsBlock;
  }

  /**
   * The marks that the element's own style adds; null when a rule ignores such elements. What the
   * element's node keeps itself, its colour say, is no mark of its text.
   */
  private readStyles(dom: HTMLElement, marks: readonly Mark[], kept?: Attrs | null): readonly Mark[] | null {
    const style = dom.getAttribute('style');
    if (!style) return marks;
    for (const { property, value } of this.parser.declaredValues(style)) {
      if (kept?.[property.attribute] || (kept?.style && getStyleProperty(kept.style, property.name)))
        continue;
      for (const { rule, value: wanted } of property.rules) {
        if (wanted !== null && wanted !== value) continue;
        if (rule.context && !this.matchesContext(rule.context)) continue;
        const attrs = rule.getAttrs ? rule.getAttrs(value) : rule.attrs;
        if (attrs === false) continue;
        if (rule.ignore) return null;
        // Both branches make a new array: the one passed in is shared with the element's siblings
        // and must not change.
        marks = rule.clearMark
          ? marks.filter(mark => !rule.clearMark!(mark))
          : marks.concat(this.parser.schema.marks[rule.mark!].create(attrs ?? null));
        // The first rule that applies settles the property, unless it says that it doesn't consume
        // it; then later ones add their marks, too.
        if (rule.consuming !== false) break;
      }
    }
    return marks;
  }

  /**
   * Opens the node or adds the mark that the rule names, reads the content inside it and closes
   * the node again. When enter finds no place, entered stays false and the content goes straight
   * into what is already open.
   */
  private addByRule(dom: HTMLElement, rule: RuleFields, attrs: Attrs | null, marks: readonly Mark[]): void {
    const { schema } = this.parser;
    let entered = false;
    let list: ReadHolder | undefined;
    if (rule.node) {
      const type = schema.nodes[rule.node];
      if (type.isLeaf) {
        this.insertNode(type.create(attrs), marks, false);
        return;
      }
      const isList = type.isInGroup('list');
      const isItem = type.isInGroup('listitem');
      // What the element stands in must be open again before enter looks for a place: for an item
      // its list, for a list the list around it, for a text block the nearest item, list or box.
      if (isItem) list = this.resume(dom.parentElement);
      if (isList) this.resumeListAround(dom);
      else if (type.isTextblock) this.resume(this.holderAround(dom));
      const inner = this.enter(type, attrs, marks, rule.preserveWhitespace);
      if (inner) {
        entered = true;
        if (isList || isItem || isBox(type))
          this.holders.set(dom, { context: this.top, number: wholeNumber(attrs?.start, 1) });
        // In a list that starts at 3, number is 3 before the first item and 4 after it; an item
        // with the value 7 makes it 8.
        if (list) list.number = wholeNumber(attrs?.value, list.number) + 1;
        // Paragraphs are code to the framework, too. Only in a block of code no text has a format.
        marks = type.spec.code && type.spec.isolating ? Mark.none : inner;
        if (type.isTextblock) this.top.template = this.parser.templateFor(type, dom, attrs);
      }
    } else {
      const around = rule.clearMark ? marks.filter(mark => !rule.clearMark!(mark)) : marks;
      marks = around.concat(schema.marks[rule.mark!].create(attrs));
    }
    const start = this.top;
    // The same element meets the rules behind this one, inside the node or mark that this one has
    // just added.
    if (rule.consuming === false) this.addElement(dom, marks, rule as TagParseRule);
    else if (rule.getContent) {
      // The rule says all about the content, its marks too.
      for (const node of rule.getContent(dom, schema).content) this.insertNode(node, Mark.none, false);
    } else {
      let content: HTMLElement | null = dom;
      if (typeof rule.contentElement === 'string')
        content = dom.querySelector<HTMLElement>(rule.contentElement);
      else if (typeof rule.contentElement === 'function') content = rule.contentElement(dom);
      else if (rule.contentElement) content = rule.contentElement;
      if (content) this.addAll(content, marks);
    }
    // While the children were read, resume may have opened another context for this element; that
    // is the one to close.
    const last = this.holders.get(dom)?.context ?? start;
    // An item whose only block has left the list is gone, and its number free.
    if (list && last.left && !last.content.length) list.number--;
    // When sync fails, the node has been left already and open stands outside it; one more step
    // down would close a node that is still in use.
    if (entered && this.sync(last)) this.open--;
  }

  /**
   * A block that it can't hold has ended the list, item or box: the rest goes on as one of the same kind, and a
   * list counts on.
   */
  private resume(dom: HTMLElement | null): ReadHolder | undefined {
    const holder = this.holders.get(dom);
    // Contexts above open have been left, so only a holder found at or below it can simply be used
    // further.
    if (!dom || !holder || this.nodes.lastIndexOf(holder.context, this.open) >= 0) return holder;
    const { type, attrs, content } = holder.context;
    const isItem = type!.isInGroup('listitem');
    const around = this.holders.get(dom.parentElement);
    // An item that held nothing yet has left its number to this one.
    if (isItem && around && !content.length) around.number--;
    // The list takes around.number as its new start, so a number given back must be free before
    // this and the item counted after it. Say item 3 is broken up and number is 4: if it had
    // content, the list goes on at 4 and number becomes 5; if not, the list goes on at 3 and
    // number is 4 again.
    if (!isBox(type!)) this.resumeListAround(dom);
    if (isItem && around) around.number++;
    const goesOn = type!.isInGroup('list') ? { ...attrs, start: String(holder.number) } : attrs;
    if (this.enter(type!, goesOn, Mark.none)) holder.context = this.top;
    return holder;
  }

  /** What a line or list stands in: the nearest item, list or box that was read. */
  private holderAround({ parentElement }: HTMLElement): HTMLElement | null {
    if (!this.holders.size) return null;
    let dom = parentElement;
    // A table cell ends the search even though it is no holder, so lines in it don't reopen a list
    // around the table.
    while (dom && !this.holders.has(dom) && !/^T[DH]$/.test(dom.nodeName)) dom = dom.parentElement;
    return dom;
  }

  /** Lists stand in lists, beside the items. */
  private resumeListAround(dom: HTMLElement): void {
    // Of an item around it only the list is resumed, not the item itself.
    const around = this.holderAround(dom);
    const type = this.holders.get(around)?.context.type;
    if (type?.isInGroup('list')) this.resume(around);
    else if (type?.isInGroup('listitem')) this.resume(around!.parentElement);
  }

  /** Finds the nearest open node that takes this one, opening wrappers where needed. */
  private findPlace(
    node: Node | NodeType,
    marks: readonly Mark[],
    cautious: boolean,
  ): readonly Mark[] | null {
    let route: readonly NodeType[] | null = null;
    let place: NodeContext | null = null;
    // The shortest route wins, and each solid node on the way out costs as much as two wrappers.
    // If the innermost node would need three wrappers and a node beyond one solid one takes it
    // directly, 3 > 0 + 2 and it goes outside; with two wrappers it stays inside.
    for (let depth = this.open, penalty = 0; depth >= 0; depth--) {
      const context = this.nodes[depth];
      const found = context.findWrapping(node);
      if (found && (!route || route.length > found.length + penalty)) {
        route = found;
        place = context;
        if (!found.length) break;
      }
      if (context.solid) {
        if (cautious) break;
        penalty += 2;
      }
    }
    if (!route) return null;
    // The flag tells closeExtra and addByRule that these nodes were left for something that had to
    // go outside, not because their element ended.
    for (let depth = this.open; this.nodes[depth] !== place; depth--) this.nodes[depth].left = true;
    this.sync(place!);
    for (const type of route) marks = this.enterInner(type, null, marks, false);
    return marks;
  }

  private insertNode(node: Node, marks: readonly Mark[], cautious: boolean): boolean {
    if (node.isInline && this.needsBlock && !this.top.type) {
      const block = this.textblockFromContext();
      if (block) marks = this.enterInner(block, null, marks, false);
    }
    const inner = this.findPlace(node, marks, cautious);
    if (!inner) return false;
    // findPlace may only have moved open. The nodes left behind have to be finished first, so that
    // they stand in front of the new one.
    this.closeExtra();
    const { top } = this;
    if (top.match) top.match = top.match.matchType(node.type);
    if (node.isInline && (inner.length || node.marks.length)) {
      // Marks that top doesn't allow are dropped here without a trace; addToSet keeps the others
      // in the schema's order.
      let set = Mark.none;
      for (const mark of inner.concat(node.marks)) if (allows(top, mark.type)) set = mark.addToSet(set);
      node = node.mark(set);
    }
    top.content.push(node);
    return true;
  }

  private enter(type: NodeType, attrs: Attrs | null, marks: readonly Mark[], preserve?: boolean | 'full') {
    const inner = this.findPlace(type, marks, false);
    return inner && this.enterInner(type, attrs, inner, true, preserve);
  }

  /** Opens a node; answers the marks that are left for its content. Only inline nodes take marks. */
  private enterInner(
    type: NodeType,
    attrs: Attrs | null,
    marks: readonly Mark[],
    solid: boolean,
    preserve?: boolean | 'full',
  ): readonly Mark[] {
    this.closeExtra();
    const { top } = this;
    const outerMatch = top.match;
    // The parent's match moves on at once, though the child is added only when it closes.
    // outerMatch keeps the earlier state, so that closeExtra can take the step back.
    top.match = outerMatch?.matchType(type) ?? null;
    let flags = preserve === undefined ? top.flags & ~Flag.openStart : spaceFlags(preserve);
    if (preserve === undefined && type.whitespace === 'pre') flags |= Flag.keepSpaces | Flag.keepLines;
    // An open start reaches down only along first children: once top has content, a new node in it
    // begins whole.
    if (top.flags & Flag.openStart && !top.content.length) flags |= Flag.openStart;
    let own = Mark.none;
    if (type.isInline && marks.length)
      marks = marks.filter(mark => {
        // A mark that the parent refuses isn't lost: it is handed on to the content.
        if (!allows(top, mark.type)) return true;
        own = mark.addToSet(own);
        return false;
      });
    const context = new NodeContext(type, attrs, own, solid, null, flags);
    context.outerMatch = outerMatch;
    this.nodes.push(context);
    this.open++;
    return marks;
  }

  /** Finishes the nodes that were left. */
  private closeExtra(openEnd = false): void {
    // From the inside out, because each finished node becomes a child of the next one.
    for (let i = this.nodes.length - 1; i > this.open; i--) {
      const inner = this.nodes[i];
      const outer = this.nodes[i - 1];
      // A paragraph or an item around a block leaves no empty line in front of it.
      const { type } = inner;
      const isWrapper =
        type && (type.inlineContent || type.isInGroup('listitem') || type.isInGroup('list') || isBox(type));
      // Only a wrapper that something had to leave is dropped, and its step in the parent's match
      // with it. A paragraph that was empty in the markup was never left, and stays.
      if (inner.left && isWrapper && inner.content.every(isSpace)) outer.match = inner.outerMatch;
      else outer.content.push(inner.finish(openEnd) as Node);
      this.nodes.length = i;
    }
  }

  finish(): Node | Fragment {
    // With open at 0 every context but the bottom one counts as extra, so a single call folds the
    // whole stack.
    this.open = 0;
    this.closeExtra(this.isOpen);
    return this.nodes[0].finish(this.isOpen);
  }

  /**
   * Goes back to a context that is still open; the ones above it wait for closeExtra. For one that
   * has been left it answers false and moves nothing.
   */
  private sync(to: NodeContext): boolean {
    const depth = this.nodes.lastIndexOf(to, this.open);
    if (depth < 0) return false;
    this.open = depth;
    return true;
  }

  /** Whether the open nodes end in this path of type and group names, as the framework's rules write it. */
  private matchesContext(expression: string): boolean {
    const $context: ResolvedPos | undefined = this.options.context;
    const path: NodeType[] = [];
    if ($context) for (let depth = 0; depth <= $context.depth; depth++) path.push($context.node(depth).type);
    // With a context given, the bottom entry stands for that context's innermost node, which is in
    // the path already.
    for (let depth = 0; depth <= this.open; depth++) {
      const { type } = this.nodes[depth];
      if (type && !(depth === 0 && $context)) path.push(type);
    }
    // Compares from the innermost node outwards. An empty part, from a double slash, stands for
    // any number of levels, none included: list// holds at whatever depth inside a list.
    const matches = (parts: string[], at: number): boolean => {
      if (!parts.length) return true;
      const rest = parts.slice(0, -1);
      const part = parts[parts.length - 1];
      if (part === '') {
        for (let i = at; i >= -1; i--) if (matches(rest, i)) return true;
        return false;
      }
      const type = path[at];
      return !!type && (type.name === part || type.isInGroup(part)) && matches(rest, at - 1);
    };
    // One of the alternatives is enough. An expression ends in a slash, so doc/list/ splits into
    // doc, list and an empty part, which pop removes.
    return expression.split('|').some(option => {
      const parts = option.trim().split('/');
      parts.pop();
      return matches(parts, path.length - 1);
    });
  }

  /**
   * The innermost node of the context that has a usable default text block decides; failing that,
   * the first one in the schema's order that needs no attributes.
   */
  private textblockFromContext(): NodeType | undefined {
    const $context = this.options.context;
    if ($context)
      for (let depth = $context.depth; depth >= 0; depth--) {
        const type = $context.node(depth).contentMatchAt($context.indexAfter(depth)).defaultType;
        if (type?.isTextblock && !type.hasRequiredAttrs()) return type;
      }
    return Object.values(this.parser.schema.nodes).find(type => type.isTextblock && !type.hasRequiredAttrs());
  }
}

const isBox = (type: NodeType) => type.spec.role === 'box';

/**
 * A non-breaking space counts as content, so a wrapper that holds one is kept.
 */
const isSpace = (node: Node) => node.isText && !/[^ \t\r\n\f]/.test(node.text!);

/**
 * A context without a type has no rule to ask and takes each mark.
 */
const allows = (top: NodeContext, mark: MarkType) => !top.type || top.type.allowsMarkType(mark);
