/*
 * Draws a code block's toolbar and carries out what its buttons ask for. What belongs to the
 * document, such as title, language and fold state, is read from the node on each render and
 * changed through functions that get the view and the block's position. Hovering, an open menu and
 * the mark after copying are kept here as state, for they concern the display alone. Positions are
 * asked for at the moment of an action, since edits elsewhere in the note may have moved the
 * block.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { CodeBlockMeta } from '../../base/blocks/codeBlockMeta';
import { FoldState } from '../../base/blocks/foldedBlocks';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { copyByPlatform } from '../../base/page/browsers';
import { onceOnWindow, selectLastClickedPoint } from '../../base/page/lastClick';
import { codeLanguages, hotCodeLanguages } from '../../base/schema/codeLanguageTable';
import { type BlockPlace, copyBlock } from '../../base/views/blockActions';
import { beginAt } from '../../base/writer/beginAt';
import { goOnWriting } from '../../base/writer/goOnWriting';
import { keepTitle, setCodeblockCollapse, setLanguageToAttr, setTitleToAttr } from '../codeBlockChanges';
import type { EmbeddedCodeEditor } from '../editor/createEmbeddedCodeEditor';
import { getToolbarMenuConfig, report } from './getToolbarMenuConfig';
import { LanguagePicker } from './LanguagePicker';
import { TitleEditor } from './TitleEditor';
import { ToolMenuItem } from './ToolMenuItem';
import classes from './toolbox.module.css';

interface CodeBlockToolboxProps {
  view: EditorView;
  node: Node;
  /**
   * Gives undefined once the block has no place in the note; each use here has to allow for that.
   */
  getPos: () => number | undefined;
  cm: EmbeddedCodeEditor;
  editable: boolean;
  formatCode: () => void;
}

/** The selected code, or all of the block when nothing is selected. */
function copyCode({ editor }: EmbeddedCodeEditor, place: BlockPlace): void {
  if (editor.state.selection.main.empty) copyBlock(place);
  else copyByPlatform();
}

/** The bar along the top of a code block. */
export function CodeBlockToolbox({ view, node, getPos, cm, editable, formatCode }: CodeBlockToolboxProps) {
  const { printMode, opened } = node.attrs;
  const meta: Partial<CodeBlockMeta> = node.attrs.meta ?? {};
  const isMobile = platform.getIsMobile();
  // In print a folded block counts as open, and the button for folding is left out.
  const isFolded = opened === FoldState.Close && !printMode;
  const box = useRef<HTMLDivElement>(null);
  const [isHovered, setHovered] = useState(false);
  // Set by the language list and the menus. It keeps the tools in sight when the pointer leaves
  // the block for an open list.
  const [isOpen, setOpen] = useState(false);
  const [isCopied, setCopied] = useState(false);
  // The check mark goes after 1.5 seconds. Copying again meanwhile doesn't extend that, since the
  // state is true already and the effect doesn't run anew: copied at 0 and at 1000 ms, the mark
  // still goes at 1500.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), 1500);
    return () => clearTimeout(timer);
  }, [isCopied]);
  // The block shows its tools while the pointer is anywhere over it.
  useEffect(() => {
    // The block's element lies outside this component, so React's own handlers can't be put on it.
    // It is looked up once, after the first render.
    const block = box.current?.closest('.code-block');
    const enter = () => setHovered(true);
    const leave = () => setHovered(false);
    block?.addEventListener('mouseenter', enter);
    block?.addEventListener('mouseleave', leave);
    return () => {
      block?.removeEventListener('mouseenter', enter);
      block?.removeEventListener('mouseleave', leave);
    };
  }, []);

  // Makes a handler that looks up the position when it is called, not when the bar is drawn, and
  // does nothing if there is none. The test is for undefined because 0 is a valid position.
  const here = (run: (target: { view: EditorView; pos: number }) => void) => () => {
    const pos = getPos();
    if (pos !== undefined) run({ view, pos });
  };
  const fold = here(target => {
    // Read before the change, to know where the focus was at the click. The button prevents the
    // default of mousedown, so pressing it doesn't take the focus from the code.
    const { hasFocus } = cm.editor;
    setCodeblockCollapse({ ...target, opened: isFolded ? FoldState.Open : FoldState.Close });
    if (hasFocus) goOnWriting({ view, getPos });
    // Still the value from before the change, as it belongs to this render: true here means that
    // the block was just unfolded.
    report(isFolded ? 'click_unfold_block' : 'click_fold_block');
  });
  const copy = here(() => {
    copyCode(cm, { view, getPos });
    setCopied(true);
    // Waits for the next press anywhere in the window, once.
    onceOnWindow(
      ({ target }) => {
        // A press on the bar itself leaves the selection alone. The DOM's Node needs globalThis
        // here, because the imported Node is ProseMirror's.
        if (!box.current?.contains(target as globalThis.Node | null)) selectLastClickedPoint(view);
      },
      ['mousedown', 'contextmenu'],
    );
    report('copy_code');
  });
  const chooseLanguage = (language: string) => {
    // The wrapper returns a handler, hence the second pair of brackets that runs it at once.
    here(target => setLanguageToAttr({ ...target, language }))();
    HostNotifier.send('analytics', {
      category: 'brimleaf',
      action: 'block_editor_code',
      label: 'set_language',
      segments: { language },
    });
    // The list had the focus, and goes.
    beginAt({ view, getPos });
    // Comes after the selection is set, so that writing goes on from there.
    view.focus();
  };
  // For display and for the list's current choice; a block without a language isn't changed by it.
  // An empty one counts as none.
  const lang = meta.lang || 'Plain Text';
  // On mobile the tools don't wait for a pointer to hover.
  const isShown = isMobile || isHovered || isOpen;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the note.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <div
      ref={box}
      className={`${classes.toolBox} ${isShown ? classes.boxHovering : ''}`}
      onClick={event => {
        // A click bubbles up from the buttons, so their own handlers have run by the time it is
        // stopped here.
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      <div className={classes.left}>
        {!printMode && (
          <button
            type="button"
            className={`${classes.btn} ${classes.collapse} ${isFolded ? classes.collapsed : ''}`}
            aria-expanded={!isFolded}
            aria-label={meta.title || kordoL10n.t('codeblock')}
            onMouseDown={event => event.preventDefault()}
            onClick={fold}
          >
            <Icon icon={commonIcons.chevronDown} size={14} className={classes.collapseIcon} />
          </button>
        )}
        <TitleEditor
          title={meta.title}
          editable={editable}
          isMobile={isMobile}
          printMode={!!printMode}
          onChange={(title, goesOn) => {
            // Asked for when the title comes in, which may be after the block has lost its place.
            // The title then goes to keepTitle along with the node, as there is no position to set
            // it at.
            const pos = getPos();
            if (pos === undefined) keepTitle(view, node, title);
            else setTitleToAttr({ view, pos, title, goesOn });
          }}
          onDone={() => report('set_title')}
          onLeaveByKey={() => cm.editor.focus()}
        />
      </div>
      {!printMode && (
        <div className={classes.right}>
          {isMobile ? (
            <span className={classes.mobileLang}>{lang}</span>
          ) : (
            <>
              <button
                type="button"
                className={`${classes.btn} ${isFolded ? classes.disappear : ''}`}
                disabled={!editable || isFolded}
                onMouseDown={event => event.preventDefault()}
                onClick={formatCode}
              >
                <span className={classes.btnLabel}>{kordoL10n.t('Format Code')}</span>
              </button>
              <button
                type="button"
                className={`${classes.btn} ${classes.copy}`}
                onMouseDown={event => event.preventDefault()}
                onClick={copy}
              >
                <Icon icon={isCopied ? commonIcons.check : commonIcons.copy} size={14} />
                <span className={classes.btnLabel}>{kordoL10n.t('Copy Code')}</span>
              </button>
              <LanguagePicker
                lang={lang}
                options={codeLanguages}
                hot={hotCodeLanguages}
                disabled={!editable}
                onChoose={chooseLanguage}
                onLeaveByKey={() => cm.editor.focus()}
                onOpenChange={setOpen}
              />
            </>
          )}
          {editable &&
            getToolbarMenuConfig(view, getPos, node).map(entry => (
              <ToolMenuItem key={entry.key} entry={entry} onOpenChange={setOpen} />
            ))}
        </div>
      )}
    </div>
  );
}
