/*
 * Shows a placeholder while the note is a single empty paragraph. A widget decoration puts one
 * container element into the editor, and the store receives the same element so that the texts can
 * be drawn into it. The plugin's view repeats two steps on creation and on every update: it
 * positions the container, at a limited rate, and then works out whether it is visible. The
 * container is module state, shared by all editors that use this plugin.
 */
import { Plugin, PluginKey } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { debounce } from '../../../common/timing/debounce';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { isSafariBrowser } from '../../base/page/browsers';
import { setPlaceholderState } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

/** The shell draws the placeholder's texts and buttons into it. */
let container: HTMLElement | undefined;

/**
 * Built on first use and then reused, so the decoration, the styles and the store all refer to one
 * element.
 */
function placeholderContainer(): HTMLElement {
  if (!container) {
    container = document.createElement('div');
    container.className = 'placeholder placeholder-wrapper';
    container.contentEditable = 'false';
  }
  return container;
}

/** Lies over the note's first line, which on phones the host's margins move. */
function place({ dom }: EditorView): void {
  const { style } = placeholderContainer();
  const { top } = editorConfig.getConfig().env.margin?.note ?? {};
  // A top margin of 10 gives 13px on Android and 15px on other phones. A margin that isn't a
  // number counts as 0.
  if (top !== undefined && platform.getIsMobile()) {
    style.setProperty(
      'padding-top',
      `${(Number(top) || 0) + (platform.getIsAndroid() ? 3 : 5)}px`,
      'important',
    );
  }
  const note = getComputedStyle(dom);
  for (const [side, padding] of [
    ['left', note.paddingLeft],
    ['right', note.paddingRight],
  ]) {
    const pixels = Number.parseFloat(padding);
    // A padding of "24px" is read as 24. One without a number leaves the side as it was.
    if (!Number.isNaN(pixels)) style.setProperty(side, `${pixels}px`);
  }
}

/**
 * An empty heading doesn't count, nor does an empty paragraph that is indented.
 */
function isEmptyNote({ state }: EditorView): boolean {
  const { doc } = state;
  const first = doc.firstChild;
  return doc.childCount === 1 && first?.type.name === 'p' && !first.content.size && !first.attrs.indent;
}

function showOrHide(view: EditorView): void {
  // The prop isn't among ProseMirror's own, hence the cast. An editor without it never shows the
  // placeholder.
  const isActive = !!view.someProp('active' as never);
  const visible = isEmptyNote(view) && view.editable && !view.composing && isActive;
  const { placeholder, noteInformation } = editorStore.getState();
  // This runs on every view update, so the store hears only of changes.
  if (visible !== placeholder.visible) {
    const isMobile = platform.getIsMobile();
    dispatchToStore(setPlaceholderState({ visible, domContainer: placeholderContainer(), isMobile }));
  }
  const { style } = placeholderContainer();
  if (isSafariBrowser() || platform.getIsMac()) style.visibility = visible ? '' : 'hidden';
  // On phones the top padding comes from place, and going on would overwrite it.
  if (!visible || platform.getIsMobile()) return;
  const isSpaced = noteInformation.paragraphSpacing === 'recommend';
  style.borderTop = `${isSpaced ? 2 : 0}px solid transparent`;
  style.setProperty('padding-top', `${isSpaced ? 3 : 0}px`, 'important');
}

/** What an empty note says and offers. */
export const placeholderPlugin = () =>
  new Plugin({
    key: new PluginKey('placeholder'),
    props: {
      // Only an empty note has it, so that no other note is drawn with a widget in front.
      decorations: ({ doc }) =>
        doc.childCount === 1 && !doc.firstChild?.content.size
          ? DecorationSet.create(doc, [
              Decoration.widget(0, placeholderContainer, {
                key: 'placeholder',
                side: -1,
                ignoreSelection: true,
              }),
            ])
          : null,
    },
    view(created) {
      // The first call runs at once, later ones at most 200 ms apart. Cancelling on destroy keeps
      // a waiting call from measuring a removed editor.
      const placeSoon = debounce(place, 200, { leading: true, maxWait: 200 });
      const draw = (view: EditorView) => {
        if (isEmptyNote(view)) placeSoon(view);
        showOrHide(view);
      };
      draw(created);
      return { update: draw, destroy: placeSoon.cancel };
    },
  });
