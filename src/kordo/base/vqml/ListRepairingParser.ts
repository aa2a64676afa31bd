import {
  type Attrs,
  DOMParser,
  type Fragment,
  Mark,
  type MarkSpec,
  type Node,
  type NodeSpec,
  type NodeType,
  type ParseRule,
  type Schema,
  Slice,
  type StyleParseRule,
  type TagParseRule,
} from 'prosemirror-model';
import { type MarkupParseOptions, ParseContext } from './parser/ParseContext';
import { styleDeclarationOf, styleDeclarations } from './styles';

/** A rule as it applies to the elements of one tag name. */
interface Candidate {
  rule: TagParseRule;
  /** The tag name alone decides; nothing is left to match. */
  plain: boolean;
}

interface StyleProperty {
  name: string;
  /** As a node that keeps it has it among its attributes. */
  attribute: string;
  rules: { rule: StyleParseRule; value: string | null }[];
}

interface DeclaredValue {
  property: StyleProperty;
  value: string;
}

/**
 * The rules of a schema in the order in which they are tried: by priority, then marks before nodes,
 * then in the schema's order.
 */
export function orderedRules(
  schema: Schema,
  rulesOf: (spec: NodeSpec | MarkSpec) => readonly ParseRule[] | undefined,
): ParseRule[] {
  const result: ParseRule[] = [];
  const insert = (rule: ParseRule) => {
    const priority = rule.priority ?? 50;
    const before = result.findIndex(other => (other.priority ?? 50) < priority);
    result.splice(before < 0 ? result.length : before, 0, rule);
  };
  for (const [mark, { spec }] of Object.entries(schema.marks))
    for (const rule of rulesOf(spec) ?? []) insert({ ...rule, mark });
  for (const [node, { spec }] of Object.entries(schema.nodes))
    for (const rule of rulesOf(spec) ?? []) insert({ ...rule, node } as TagParseRule);
  return result;
}

/**
 * Reads elements into a document of a schema by the schema's rules, like the framework's parser, whose
 * context is closed: lists nested in items become their siblings first, and a read can be strict.
 */
export class ListRepairingParser extends DOMParser {
  private readonly tagRules: TagParseRule[];
  private readonly byTag = new Map<string, Candidate[]>();
  private readonly byStyle = new Map<string, readonly DeclaredValue[]>();
  private readonly templates = new Map<string, Node>();
  private readonly styleProperties: StyleProperty[] = [];

  constructor(schema: Schema, rules: readonly ParseRule[]) {
    super(schema, rules);
    this.tagRules = rules.filter((rule): rule is TagParseRule => rule.tag !== undefined);
    for (const rule of rules) {
      if (rule.tag !== undefined) continue;
      const [, name, value = null] = /^([^=]*)(?:=(.*))?$/.exec(rule.style)!;
      let property = this.styleProperties.find(other => other.name === name);
      if (!property) {
        const attribute = name.replace(/-([a-z])/g, (_, letter) => letter.toUpperCase());
        property = { name, attribute, rules: [] };
        this.styleProperties.push(property);
      }
      property.rules.push({ rule, value });
    }
  }

  parse(dom: globalThis.Node, options: MarkupParseOptions = {}): Node {
    const context = new ParseContext(this, options, false);
    context.addAll(dom, Mark.none, options.from, options.to);
    return context.finish() as Node;
  }

  parseSlice(dom: globalThis.Node, options: MarkupParseOptions = {}): Slice {
    const context = new ParseContext(this, options, true);
    context.addAll(dom, Mark.none, options.from, options.to);
    return Slice.maxOpen(context.finish() as Fragment);
  }

  /**
   * Most lines of a note have the same few attributes: they share them. Nodes with an identifier of
   * their own share nothing.
   */
  templateFor(type: NodeType, dom: HTMLElement, attrs: Attrs | null): Node | null {
    const { length } = dom.attributes;
    const style = length ? dom.getAttribute('style') : '';
    if (length > 1 || style === null || type.spec.attrs?.blockId) return null;
    const key = `${type.name} ${dom.localName} ${style}`;
    let template = this.templates.get(key);
    if (!template) {
      if (this.templates.size > 1000) this.templates.clear();
      template = type.create(attrs);
      this.templates.set(key, template);
    }
    return template;
  }

  /**
   * What a style text says of the properties that rules ask for, as it was written. Notes repeat few
   * styles, so each is taken apart once.
   */
  declaredValues(style: string): readonly DeclaredValue[] {
    let found = this.byStyle.get(style);
    if (!found) {
      const written = styleDeclarations(style);
      const understood = styleDeclarationOf(style);
      found = this.styleProperties.flatMap(property => {
        const value = understood.getPropertyValue(property.name);
        if (!value) return [];
        const own = written.filter(({ name }) => name.toLowerCase() === property.name);
        const values = own.length
          ? own.map(declaration => declaration.value.replace(/!important\s*$/i, '').trim())
          : [value];
        // Lines through and under a text are two formats.
        const parts = property.name.startsWith('text-decoration')
          ? values.flatMap(each => each.split(/\s+/))
          : values;
        return parts.map(part => ({ property, value: part }));
      });
      if (this.byStyle.size > 1000) this.byStyle.clear();
      this.byStyle.set(style, found);
    }
    return found;
  }

  /** The tag rules that can match an element of this name, in order. */
  candidates(tagName: string): Candidate[] {
    let found = this.byTag.get(tagName);
    if (!found) {
      found = [];
      for (const rule of this.tagRules) {
        const selectors = rule.tag.split(',').map(selector => selector.trim());
        const possible = selectors.filter(selector => {
          const name = /^[\w-]+/.exec(selector)?.[0];
          return !name || name.toLowerCase() === tagName;
        });
        if (possible.length)
          found.push({
            rule,
            plain: possible.some(selector => selector === '*' || /^[\w-]+$/.test(selector)),
          });
      }
      this.byTag.set(tagName, found);
    }
    return found;
  }
}
