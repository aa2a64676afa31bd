import type { Node, Schema } from 'prosemirror-model';
import type { Plugin } from 'prosemirror-state';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import type { CommandModule } from '../commands/commandModule';
import type { CommandName } from '../commands/commandNames';
import { hasRole } from '../schema/nodeRoles';

/** How the paragraphs of a box look in a Word document. Colours are six hexadecimal digits. */
export interface WordBoxLook {
  /** Of a line on their left. */
  barColor?: string;
  /** Of a filled frame around them. */
  frameColor?: string;
  /** Their text is set small, in this colour. */
  smallTextColor?: string;
}

/** All that the view, menus, the toolbar and the exports need to know of a type of box. */
export interface BoxKind {
  /** The name of its node type, and of its command. */
  readonly type: CommandName;
  /** Puts the selected lines into such a box, or takes them out. */
  readonly command: CommandModule;
  /** For a box that needs more than `boxProps`, which it gets without one. */
  readonly plugin?: () => Plugin;
  /** The key of its name among the texts. */
  readonly title: string;
  readonly icon: IconSymbol;
  /** Its row in the insert menu: the group, the key of its hint, and words that find it in any language. */
  readonly insert: { group: 'basic block' | 'Advanced Block'; hint?: string; words?: string };
  /** What analytics calls a click on its row. */
  readonly labels: { insertMenu: string; convertMenu: string; toolbar: string };
  /** Its markup for the desktop hosts' presentation, around that of its lines. */
  toPresentation(box: Node, content: string, isWindows: boolean): string;
  toWord(attrs: Node['attrs']): WordBoxLook;
}

let kinds: readonly BoxKind[] = [];

/** The shell hands over what the features bring. A box that nobody describes would be missing from exports. */
export function registerBoxKinds(schema: Schema, brought: readonly BoxKind[]): void {
  const boxes = Object.values(schema.nodes).filter(type => hasRole(type, 'box'));
  const stray = brought.find(({ type }) => !hasRole(schema.nodes[type], 'box'));
  if (stray) throw new Error(`the schema has no box "${stray.type}"`);
  kinds = boxes.map(({ name }) => {
    const kind = brought.find(({ type }) => type === name);
    if (!kind) throw new Error(`no feature brings the box "${name}"`);
    return kind;
  });
}

/** For the test of a room, which knows only some of the boxes. */
export function setBoxKinds(some: readonly BoxKind[]): void {
  kinds = some;
}

/** In the order of the schema. */
export const boxKinds = (): readonly BoxKind[] => kinds;

export const boxKindOf = (type: string | undefined): BoxKind | undefined =>
  kinds.find(kind => kind.type === type);
