import {
  type DOMOutputSpec,
  DOMSerializer,
  type Fragment,
  type Mark,
  type MarkSpec,
  type Node,
  type NodeSpec,
} from 'prosemirror-model';
import { inertDocument } from '../../../common/dom/inertDocument';

/** What an output rule may answer: besides the framework's forms, text, and markup that is ready. */
export type MarkupOutput = DOMOutputSpec | DocumentFragment | string;

/** In the framework's terms, which know neither text nor fragments as an answer: `render` does. */
type OutputRule = (of: Node | Mark, inline?: boolean) => DOMOutputSpec;
type OutputRules = Record<string, OutputRule>;

/** The output rules of a schema's node or mark types; text is written as it is where no rule is. */
export function outputRules(
  types: Record<string, { spec: NodeSpec | MarkSpec }>,
  ruleOf: (spec: NodeSpec | MarkSpec) => OutputRule | undefined,
  withText = false,
): OutputRules {
  const rules: OutputRules = withText
    ? { text: node => (node as Node).textContent as MarkupOutput as DOMOutputSpec }
    : {};
  for (const name in types) {
    const rule = ruleOf(types[name].spec);
    if (rule) rules[name] = rule;
  }
  return rules;
}

interface Rendered {
  dom: globalThis.Node;
  hole?: HTMLElement;
}

/**
 * Writes nodes as elements of a document that runs nothing. Unlike the framework's serializer it
 * leaves style texts as they are, asks a rule for text as well, and takes fragments from rules.
 */
export class MarkupSerializer extends DOMSerializer {
  serializeFragment<T extends HTMLElement | DocumentFragment = DocumentFragment>(
    fragment: Fragment,
    options: { document?: Document } = {},
    target?: T,
  ): T {
    const { document = inertDocument } = options;
    const root = target ?? (document.createDocumentFragment() as T);
    let top: globalThis.Node = root;
    const active: { mark: Mark; outside: globalThis.Node }[] = [];
    for (const node of fragment.content) {
      let same = 0;
      const marks = node.marks.filter(mark => this.marks[mark.type.name]);
      while (same < active.length && same < marks.length && marks[same].eq(active[same].mark)) same++;
      while (active.length > same) top = active.pop()!.outside;
      for (const mark of marks.slice(same)) {
        const { dom, hole } = render(this.marks[mark.type.name](mark, node.isInline), document);
        active.push({ mark, outside: top });
        top.appendChild(dom);
        top = hole ?? dom;
      }
      top.appendChild(this.renderNode(node, document));
    }
    return root;
  }

  serializeNode(node: Node, options: { document?: Document } = {}): HTMLElement | Text {
    const { document = inertDocument } = options;
    let dom = this.renderNode(node, document);
    for (let i = node.marks.length - 1; i >= 0; i--) {
      const rule = this.marks[node.marks[i].type.name];
      if (!rule) continue;
      const outer = render(rule(node.marks[i], node.isInline), document);
      (outer.hole ?? outer.dom).appendChild(dom);
      dom = outer.dom;
    }
    return dom as HTMLElement | Text;
  }

  private renderNode(node: Node, document: Document): globalThis.Node {
    const { dom, hole } = render(this.nodes[node.type.name](node), document);
    if (hole) this.serializeFragment(node.content, { document }, hole);
    return dom;
  }
}

function render(output: MarkupOutput, document: Document): Rendered {
  if (typeof output === 'string') return { dom: document.createTextNode(output) };
  if (!Array.isArray(output)) {
    if ('dom' in output) return { dom: output.dom, hole: output.contentDOM as HTMLElement };
    return { dom: output as globalThis.Node };
  }
  const [tag, ...rest] = output as [string, ...unknown[]];
  const dom = document.createElement(tag);
  let hole: HTMLElement | undefined;
  rest.forEach((part, i) => {
    if (part === 0) hole = dom;
    else if (i === 0 && isAttributes(part)) {
      for (const name in part) {
        const value = part[name];
        if (value !== null && value !== undefined) dom.setAttribute(name, String(value));
      }
    } else if (part !== null && part !== undefined) {
      const inner = render(part as MarkupOutput, document);
      dom.appendChild(inner.dom);
      hole ??= inner.hole;
    }
  });
  return { dom, hole };
}

export const isAttributes = (part: unknown): part is Record<string, unknown> =>
  typeof part === 'object' &&
  part !== null &&
  !Array.isArray(part) &&
  !('nodeType' in part) &&
  !('dom' in part);
