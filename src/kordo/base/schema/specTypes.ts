import type {
  ContentMatch,
  DOMOutputSpec,
  Fragment,
  Mark,
  MarkSpec,
  Node,
  NodeSpec,
  NodeType,
  Schema,
} from 'prosemirror-model';
import type { MarkupOutput } from '../vqml/MarkupSerializer';
import type { NodeRole } from './nodeRoles';

/** How an attribute lives in note markup, in the view, on the clipboard and in a shared document. */
export interface AttrSpec {
  /** Without it the attribute must always be given. */
  default?: unknown;
  /** What markup is read as. Without it a value is of its default's type, or else a text. */
  type?: 'string' | 'boolean' | 'number' | 'object';
  /** Further types that its value may have. */
  also?: readonly ('string' | 'boolean' | 'number' | 'object')[];
  /** Which values of its type another client may give it. */
  allows?: (value: unknown) => boolean;
  /** Makes sound what another client gives it; nothing of the value is taken on trust. */
  read?: (value: unknown) => unknown;
  /** Written to note markup. */
  vqml?: boolean;
  /** Written there as the style declaration `--vq-<name>`. */
  vqStyleAttr?: boolean;
  /** Written in the view and on the clipboard as `data-<name>`. */
  dataAttr?: boolean;
  /** Stays on this client: never part of the shared document. */
  yPrivate?: boolean;
  /** A record, or one for each column, whose fields stand for themselves: two may change one each at once. */
  hasOwnFields?: boolean;
  /** Joins what two have made of a text that holds several things, without knowing of each other. */
  join?: (before: unknown, first: unknown, second: unknown) => unknown;
  /** The value after a remote change rebuilt the node; goes before `yPrivate`. */
  yUpdate?: (local: Attrs, remote: Attrs) => unknown;
  /** Read from the element's markup instead of its parsed style. */
  useRegExp?: boolean;
}

/** As the framework has them, but to be filled in. */
export type Attrs = { -readonly [Name in keyof Node['attrs']]: Node['attrs'][Name] };

interface MarkupRuleBase {
  /** Which marks of the elements around end here. A rule for a style then adds none of its own. */
  clearMark?: (mark: Mark) => boolean;
  /** Rules with a higher priority are tried first; 50 when absent. */
  priority?: number;
  preserveWhitespace?: 'full';
  context?: string;
  skip?: boolean;
  /** False lets further rules read the same element. */
  consuming?: boolean;
  /** The content, in place of what the element's children read as. */
  getContent?: (element: HTMLElement, schema: Schema) => Fragment;
}

/** One way to read an element, or a style declaration, as a node or mark. */
export type MarkupRule =
  | (MarkupRuleBase & {
      tag: string;
      style?: undefined;
      getAttrs?: (element: HTMLElement) => Attrs | false | null | undefined;
    })
  | (MarkupRuleBase & {
      style: string;
      tag?: undefined;
      getAttrs?: (value: string) => Attrs | false | null | undefined;
    });

interface MarkupForms<T> {
  parseVQML?: MarkupRule[];
  toVQML?: (of: T) => MarkupOutput;
  parseClipboard?: MarkupRule[];
  toClipboard?: (of: T) => MarkupOutput;
  /** Takes part in no markup of its own (`doc`, `text`). */
  skipValidation?: boolean;
}

export interface KordoNodeSpec extends Omit<NodeSpec, 'attrs' | 'toDOM' | 'parseDOM'>, MarkupForms<Node> {
  role: NodeRole;
  /** Of a box: it reads as text. A note may end with it, and the caret stays in it after a paste. */
  runningText?: boolean;
  /** Every node of the type has an identifier of its own. */
  hasBlockId?: boolean;
  /** No thread is about it as a whole. */
  takesNoComment?: boolean;
  attrs?: Record<string, AttrSpec>;
  toDOM?: (node: Node) => DOMOutputSpec;
  /** The content that truly belongs inside, where `content` lets more through while editing. */
  strictContent?: string;
  /** Pasting into the node must not split it. */
  unsplittable?: boolean;
  /** May carry a link even where its content can't. */
  isLinkable?: boolean;
  /** Gets the class `selected` while a text selection covers it. */
  selectionStyling?: boolean;
  /** Backspace and Delete beside it select it instead of joining. */
  selectOnDelete?: boolean;
  /** A drop that would make it disappear is refused. */
  preventDropIfRemoved?: boolean;
}

export interface KordoMarkSpec extends Omit<MarkSpec, 'attrs' | 'toDOM' | 'parseDOM'>, MarkupForms<Mark> {
  attrs?: Record<string, AttrSpec>;
  toDOM?: (mark: Mark, inline: boolean) => DOMOutputSpec;
}

/** A node type of the editor's schema. */
export interface KordoNodeType extends NodeType {
  /** Like `contentMatch`, for what truly belongs inside, and with wrappings that do. */
  strictContentMatch: ContentMatch;
}
