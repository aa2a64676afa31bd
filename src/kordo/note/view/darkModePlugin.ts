import type { Node } from 'prosemirror-model';
import { Plugin, type Transaction } from 'prosemirror-state';
import { AttrStep } from 'prosemirror-transform';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { changedRanges } from '../../base/document/selectionRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import {
  adaptColorToBackground,
  colorToHex,
  highlightColorCounterpart,
  type Shade,
  shadeOf,
  textColorCounterpart,
} from '../../base/looks/colourConversion';
import { storeSelectors } from '../../base/store/storeSelectors';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { getStyleProperty } from '../../base/vqml/styles';
import { getDarkmodeStyle } from '../../base/widgets/forms/capsulePalette';
import './darkMode.css';

export interface DarkMode {
  enabled: boolean;
  decoSet: DecorationSet;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    darkmode: DarkMode;
  }
}

const key = pluginKeys.darkmode;

/** The page's own, in dark mode. */
const darkBackground = '#1F1F1F';

const lightModeText = '#333333';
const darkModeText = '#DDDDDD';

const markAttr = (node: Node, type: string, name: string): string | undefined =>
  node.marks.find(mark => mark.type.name === type)?.attrs[name];

function backgroundStyle(colour: string | undefined): string {
  return colour ? `background-color: ${highlightColorCounterpart(colour, 'light') ?? colour};` : '';
}

function textStyle(colour: string | undefined): string {
  if (!colour || colour === 'unset') return '';
  const shown = textColorCounterpart(colour, 'light') ?? adaptColorToBackground(colour, darkBackground);
  return shown && `color: ${shown};`;
}

function capsuleStyle(colour: string | null): string {
  const dark = getDarkmodeStyle(colour ?? '');
  return typeof dark === 'string' ? '' : `background-color: ${dark.backgroundColor};color: ${dark.color};`;
}

/** Phrase marks bring their colours as blocks do. */
const phraseAttr = (text: Node, name: string): string | undefined =>
  text.marks.find(({ attrs }) => 'backgroundColor' in attrs && attrs[name])?.attrs[name];

function styleOfText(text: Node, line: Node | null, ground: Shade | undefined): string {
  const colour = markAttr(text, 'forecolor', 'color') ?? phraseAttr(text, 'color') ?? line?.attrs.color;
  const highlight = markAttr(text, 'highlight', 'bgColor');
  const isTurned = !!highlight && !ground && !!highlightColorCounterpart(highlight, 'light');
  const own = isTurned ? undefined : shadeOf(highlight ?? phraseAttr(text, 'backgroundColor'));
  // A dark cell gives white to all its words, which can't be read on a pale highlight.
  const isLost = own === 'light' && colorToHex(colour ?? '') === '#FFFFFF';
  // A background without a dark counterpart stays as it is, and so does the text on it.
  if (own) return `color: ${(!isLost && colour) || (own === 'light' ? lightModeText : darkModeText)};`;
  return ground ? '' : backgroundStyle(highlight) + textStyle(colour);
}

/** A row keeps its own declarations as they came. */
const groundOfRow = ({ type, attrs }: Node) =>
  type.name === 'tr' ? getStyleProperty(attrs.style, 'background-color') : null;

/** How the coloured nodes and texts of a range are drawn in dark mode. The note keeps its colours. */
function darkDecorations(doc: Node, from: number, to: number): Decoration[] {
  const decorations: Decoration[] = [];
  /** The blocks with a background of their own that the walk is in. */
  const grounds: { end: number; shade: Shade }[] = [];
  doc.nodesBetween(from, to, (node, pos, parent) => {
    const end = pos + node.nodeSize;
    const { attrs } = node;
    const add = (style: string) => {
      if (!style) return;
      decorations.push(
        node.isText
          ? Decoration.inline(pos, end, { class: 'shaded', style })
          : Decoration.node(pos, end, { style }),
      );
    };
    while (grounds.length && grounds[grounds.length - 1].end <= pos) grounds.pop();
    const ground = grounds.at(-1)?.shade;
    const shade = node.isBlock ? shadeOf(attrs.backgroundColor ?? groundOfRow(node)) : undefined;
    if (node.isText) add(styleOfText(node, parent, ground));
    else if (node.type.name === 'capsuletext') add(capsuleStyle(attrs.color));
    else if (shade) {
      grounds.push({ end, shade });
      decorations.push(Decoration.node(pos, end, { class: `on-${shade}-ground` }));
    } else if (!ground && !node.isTextblock) add(textStyle(attrs.color));
    return true;
  });
  return decorations;
}

/** Only the top-level blocks that a change touched are looked at again. */
function updated(decoSet: DecorationSet, tr: Transaction): DecorationSet {
  const { doc } = tr;
  let set = decoSet.map(tr.mapping, doc);
  // A step that only sets attributes, the colour of a cell say, has no range.
  const restyled = tr.steps.flatMap((step, i) => {
    const isLook = step instanceof SetAttrsStep || (step instanceof AttrStep && /color/i.test(step.attr));
    return isLook ? [tr.mapping.slice(i).map(step.pos)] : [];
  });
  const ranges = changedRanges(tr);
  if (restyled.length) ranges.push({ from: Math.min(...restyled), to: Math.max(...restyled) });
  for (const range of ranges) {
    const $from = doc.resolve(range.from);
    const $to = doc.resolve(range.to);
    const from = $from.depth ? $from.before(1) : $from.pos - ($from.nodeBefore?.nodeSize ?? 0);
    const to = $to.depth ? $to.after(1) : $to.pos + ($to.nodeAfter?.nodeSize ?? 0);
    set = set.remove(set.find(from, to).filter(deco => deco.from >= from && deco.to <= to));
    set = set.add(doc, darkDecorations(doc, from, to));
  }
  return set;
}

/** Draws the note's own colours so that they can be read in dark mode. */
export function darkModePlugin(): Plugin<DarkMode> {
  return new Plugin<DarkMode>({
    key,
    state: {
      init: (_, { doc }) => {
        const enabled = storeSelectors.isDarkmodeEnabled();
        const decorations = enabled && doc ? darkDecorations(doc, 0, doc.content.size) : [];
        return { enabled, decoSet: doc ? DecorationSet.create(doc, decorations) : DecorationSet.empty };
      },
      apply(tr, old) {
        const news: { enabled: boolean } | undefined = tr.getMeta(key);
        const enabled = news ? news.enabled : old.enabled;
        if (!enabled) return old.enabled ? { enabled, decoSet: DecorationSet.empty } : old;
        if (news)
          return {
            enabled,
            decoSet: DecorationSet.create(tr.doc, darkDecorations(tr.doc, 0, tr.doc.content.size)),
          };
        return tr.docChanged ? { enabled, decoSet: updated(old.decoSet, tr) } : old;
      },
    },
    props: {
      decorations: state => key.getState(state)?.decoSet,
    },
  });
}
