import { Plugin } from 'prosemirror-state';
import type { NodeViewConstructor } from 'prosemirror-view';
import type { ComponentType } from 'react';
import type { BoxKind } from '../blocks/boxKinds';
import { boxProps } from '../blocks/boxProps';
import type { CommandModules } from '../commands/commandModule';
import type { StoreState } from '../store/editorStore';

export interface FeaturePanel {
  /** Its script is fetched when this is first true. */
  isShown(state: StoreState): boolean;
  /** The kind of field that it gives the focus to: what is typed before it is there belongs in that, not in the note. */
  field?(state: StoreState): 'text' | 'password' | false;
  load(): Promise<ComponentType>;
}

/**
 * What a folder of the editor adds to it. The shell joins these in one list, whose order is the
 * order of the plugins: an earlier plugin sees a key first.
 */
export interface EditorFeature {
  readonly commands?: CommandModules;
  /** Its boxes, each with its command, its plugin, its rows in the menus and its forms in the exports. */
  readonly boxes?: readonly BoxKind[];
  readonly nodeViews?: { readonly [nodeType: string]: NodeViewConstructor };
  /** Made anew for every note that is loaded. */
  readonly plugins?: () => Plugin[];
  /** What the feature shows above the note. */
  readonly panels?: { readonly [name: string]: FeaturePanel };
}

export const pluginsOf = ({ boxes = [], plugins }: EditorFeature): Plugin[] => [
  ...boxes.map(({ type, plugin }) => plugin?.() ?? new Plugin({ props: boxProps(type) })),
  ...(plugins?.() ?? []),
];
