/*
 * Gives callouts their node view, their highlight on phones and their own context menu. For the
 * highlight, the plugin state follows the selection: each relevant transaction finds the callout
 * around it, and `decorations` marks that range with a class. For the menu, the path runs from the
 * clicked element to a document position, to the callout there, and to a kept place that the
 * menu's actions use later. Both paths find the callout through `findCallout`.
 */
import type { ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, Plugin, PluginKey, TextSelection } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { boxProps } from '../base/blocks/boxProps';
import { platform } from '../base/config/platform';
import { canWrite } from '../base/editor/noteLives';
import { HostNotifier } from '../base/host/hostNotifier';
import { kordoL10n } from '../base/l10n/localizer';
import { showContextMenu } from '../base/store/actions';
import { dispatchToStore } from '../base/store/editorStore';
import { CalloutView } from './CalloutView';
import { copyCallout, deleteCallout, keepCallout } from './calloutActions';

/** Where a callout stands: right after the position, unless told otherwise, or around it. */
export function findCallout($pos: ResolvedPos, orAfter = true) {
  // A callout that starts right at the position wins over one that surrounds it. Both returns give
  // the position before the node, so results can be compared by `pos`.
  if (orAfter && $pos.nodeAfter?.type.name === 'callout') return { node: $pos.nodeAfter, pos: $pos.pos };
  // Goes from the innermost node outwards, so of nested callouts the nearest is found. It stops
  // before depth 0, the document itself, for which `before` would throw.
  for (let depth = $pos.depth; depth > 0; depth--) {
    if ($pos.node(depth).type.name === 'callout') return { node: $pos.node(depth), pos: $pos.before(depth) };
  }
  return null;
}

interface ActiveCallout {
  activeCallout: { pos: number; nodeSize: number } | null;
}

/** On phones the callout with the selection shows its menu's icon. */
function activeCallout({ selection }: EditorState): ActiveCallout['activeCallout'] {
  const { $from, $to } = selection;
  // A selected callout is taken as it is. Other node selections count for nothing, even inside a
  // callout.
  if (selection instanceof NodeSelection && selection.node.type.name === 'callout')
    return { pos: selection.from, nodeSize: selection.node.nodeSize };
  const found = selection instanceof TextSelection ? findCallout($from) : null;
  // Both ends must lie in the same callout: a selection from the callout at 5 into the one at 30
  // highlights neither. If the far end is in none, undefined doesn't equal the position and the
  // result is null as well.
  return found && findCallout($to)?.pos === found.pos
    ? { pos: found.pos, nodeSize: found.node.nodeSize }
    : null;
}

function copyInPage(): void {
  // `execCommand` returns false when the browser doesn't copy; then the host is asked to.
  if (!document.execCommand('copy')) HostNotifier.send('copy');
}

function openContextMenu(view: EditorView, event: MouseEvent): false {
  // Matches a direct child of the callout element, so that the parent taken below is the callout
  // itself.
  const target = event.target instanceof Element ? event.target.closest('vq-callout > *') : null;
  if (!view.editable || platform.getIsMobileClient() || !target?.parentElement) return false;
  const callout = findCallout(positionIn(view, target.parentElement));
  if (!callout) return false;
  // Called only once a callout is found, so that elsewhere the usual context menu still comes.
  // ProseMirror takes an event with its default prevented as handled, though this function returns
  // false.
  event.preventDefault();
  event.stopPropagation();
  // The menu's actions run later, when the position may have shifted, so they get a kept place.
  const place = keepCallout(view, callout.pos);
  const menus = [
    {
      id: '1',
      name: 'copy',
      text: kordoL10n.t('convert menu copy'),
      action: () => copyCallout(place, copyInPage),
    },
    {
      id: '2',
      name: 'del',
      text: kordoL10n.t('convert menu del'),
      action() {
        deleteCallout(place);
        view.focus();
      },
    },
  ];
  dispatchToStore(showContextMenu({ pos: { left: event.pageX, top: event.pageY }, menus }));
  return false;
}

/**
 * Asks for the position at the start of the content element, from which `findCallout` can climb to
 * the callout; without that element the callout's own start serves.
 */
const positionIn = (view: EditorView, callout: Element) =>
  view.state.doc.resolve(view.posAtDOM(callout.querySelector('.calloutContent') ?? callout, 0));

const calloutKey = new PluginKey<ActiveCallout>('callout');

export function calloutPlugin() {
  return new Plugin<ActiveCallout>({
    key: calloutKey,
    state: {
      init: () => ({ activeCallout: null }),
      apply(tr, value, before, state) {
        const { from, to } = state.selection;
        // An edit before the callout shifts it, so a changed document calls for a new search as
        // much as a moved selection does. Other transactions keep the old value.
        const moved = from !== before.selection.from || to !== before.selection.to;
        if (!platform.getIsMobile() || !(moved || tr.docChanged)) return value;
        return { activeCallout: activeCallout(state) };
      },
    },
    props: {
      ...boxProps('callout', CalloutView),
      decorations(state) {
        const active = calloutKey.getState(state)?.activeCallout;
        // Asked at each drawing, so the highlight goes when writing is no longer allowed, even if
        // the plugin state is unchanged.
        if (!active || !canWrite()) return null;
        const { pos, nodeSize } = active;
        // A node decoration must span its node exactly: position 5 and size 12 give the range 5 to
        // 17.
        return DecorationSet.create(state.doc, [Decoration.node(pos, pos + nodeSize, { class: 'active' })]);
      },
      handleDOMEvents: { contextmenu: openContextMenu },
    },
  });
}
