import type { Node } from 'prosemirror-model';
import { AllSelection, NodeSelection, TextSelection } from 'prosemirror-state';
import type { Decoration, DecorationSource, EditorView, NodeView } from 'prosemirror-view';
import { EventAction, EventLabel } from '../../common/analytics/vocabulary';
import { browserChecks } from '../../common/dom/browserChecks';
import { leaveWord } from '../../common/dom/inputMethod';
import { getLogger } from '../../common/log/loggers';
import { goOnAfterLock } from '../../common/note/goOnAfterLock';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { codeText } from '../base/blocks/codeBlocks';
import type { CodeBlockInstance, CodeFragment } from '../base/blocks/codeLines';
import { FoldState } from '../base/blocks/foldedBlocks';
import { copyBeforeNextKey } from '../base/clipboard/copiedAhead';
import { expectPaste } from '../base/clipboard/pastePlace';
import { editorConfig } from '../base/config/editorConfig';
import { eventBus } from '../base/config/eventBus';
import { platform } from '../base/config/platform';
import { AwarenessInfoType } from '../base/document/decorationAwareness';
import { noteLives } from '../base/editor/noteLives';
import { pageCommands } from '../base/editor/pageCommands';
import { pluginKeys } from '../base/editor/pluginKeys';
import { keepingPlace } from '../base/geometry/readingPlace';
import { HostNotifier } from '../base/host/hostNotifier';
import { storeSelectors } from '../base/store/storeSelectors';
import { handledBlocks, isInBlockHandle, stopsHandleEvent } from '../base/views/handledBlocks';
import { LazyRoot } from '../base/views/LazyRoot';
import { makeElement } from '../base/views/makeElement';
import { nodeViewInstances } from '../base/views/nodeViewInstances';
import { VisibilityObserver } from '../base/views/VisibilityObserver';
import { BlockPresence } from '../base/widgets/chrome/BlockPresence';
import type { LoadedCodeEditor } from './editor/codeEditor';
import type { CodeEditorSettings } from './editor/createEmbeddedCodeEditor';
import { PlainCode } from './PlainCode';
import type { TextChange } from './textDiff';
import { markTheme } from './themes/codeThemes';
import { WaitingField } from './WaitingField';

const log = getLogger('codeblock');

type Toolbox = typeof import('./toolbox/CodeBlockToolbox');

/** A code block: plain text until it comes on screen, then a code editor of its own with a toolbar. */
export class CodeBlockView implements NodeView, CodeBlockInstance {
  readonly dom = makeElement('div', 'kordo-block code-block');
  private readonly layer = makeElement('div', 'code-layer');
  private readonly container = makeElement('div', 'codeblock-root');
  private readonly toolbar = makeElement('div', 'cm-tools');
  private readonly presence = new BlockPresence(this.layer);
  private plain?: PlainCode = new PlainCode();
  private code?: LoadedCodeEditor;
  private loading?: Promise<void>;
  private waitingField?: WaitingField;
  /** In print mode it stands in for the editor, which draws only what is on screen. */
  private printed?: HTMLElement;
  private toolbox?: Toolbox;
  private readonly toolbarRoot = new LazyRoot(this.toolbar);
  /** The view learns of a change only after its blocks have. */
  private editable: boolean;
  private selected = false;
  private destroyed = false;
  /** The code editor takes a word for ended once a letter of it is taken back on older Android. */
  isComposing = false;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    private decorations: readonly Decoration[],
    private innerDecorations?: DecorationSource,
  ) {
    this.editable = view.editable;
    this.dom.spellcheck = false;
    this.dom.setAttribute('codeblock', 'true');
    this.toolbar.setAttribute('preventhidekeyboard', 'true');
    this.toolbar.tabIndex = 1;
    this.container.addEventListener('mousedown', this.keepFocus);
    this.layer.tabIndex = -1;
    this.themePlainCode();
    this.container.append(this.toolbar, this.plain!.dom);
    this.dom.append(this.layer, this.container);
    this.dom.addEventListener('click', this.onFrameClick);
    this.plain!.dom.addEventListener('click', this.onPlainClick);
    for (const type of ['compositionstart', 'compositionupdate', 'compositionend'])
      this.container.addEventListener(type, () => {
        this.isComposing = type !== 'compositionend';
      });
    handledBlocks.set(this.dom, this);
    nodeViewInstances.add(this, getPos);
    eventBus.on('codeLooksChange', this.themePlainCode);
    this.draw();
    if (node.attrs.printMode) void this.load();
    else VisibilityObserver.observe(this.dom, () => void this.load(), true, { atOnce: true });
  }

  /** A press between the tools, or on the edge, takes the focus from nobody who writes in the note. */
  private readonly keepFocus = (event: MouseEvent): void => {
    const { toolbar, container } = this;
    const target = event.target as globalThis.Node;
    const isBesideText = target === container || toolbar.contains(target);
    if (isBesideText && !toolbar.contains(document.activeElement)) event.preventDefault();
  };

  /** The code editor sees to its own colours. */
  private readonly themePlainCode = (): void => {
    if (!this.code)
      markTheme(this.container, this.node.attrs.meta?.theme, storeSelectors.isDarkmodeEnabled());
  };

  /** The code editor; until it is there, the plain text answers where an offset is in the page. */
  get cm() {
    return this.code?.editor ?? this.plain;
  }

  update(node: Node, decorations: readonly Decoration[], innerDecorations?: DecorationSource): boolean {
    if (node.type !== this.node.type) return false;
    const { attrs } = this.node;
    this.node = node;
    this.decorations = decorations;
    this.innerDecorations = innerDecorations;
    this.waitingField?.show(codeText(node));
    this.code?.update(node);
    this.code?.marks.update(decorations, innerDecorations);
    // Typing changes no more than the text.
    if (node.attrs !== attrs || !this.code) this.draw();
    else this.drawPresence();
    if (node.attrs.printMode) void this.load();
    return true;
  }

  /** The note's selection comes into the block, and the focus with it. */
  setSelection(anchor: number, head: number): void {
    const { code } = this;
    if (!code || this.waitingField) {
      this.focus();
      this.waitingField?.select(anchor, head);
      return;
    }
    const { selection, doc } = code.editor.state;
    const isNew = selection.main.anchor !== anchor || selection.main.head !== head;
    // While the note steps through its history the code can be shorter than the block.
    if (isNew && Math.max(anchor, head) <= doc.length)
      code.editor.dispatch({ selection: { anchor, head }, scrollIntoView: true });
    if (code.editor.hasFocus) return;
    const focus = () => {
      if (!this.destroyed && this.holdsSelection()) code.focus();
    };
    // At once: the next key may be waiting already.
    focus();
    setTimeout(focus);
  }

  /** A command has moved the selection inside the block. The view passes that on only while it has the focus itself. */
  followSelection(): void {
    const { $from, $to } = this.view.state.selection;
    const [from, to] = [$from.parentOffset, $to.parentOffset];
    const editor = this.code?.editor;
    if (this.waitingField) this.waitingField.select(from, to);
    else if (editor?.hasFocus) {
      const { main } = editor.state.selection;
      if (main.from !== from || main.to !== to) editor.dispatch({ selection: { anchor: from, head: to } });
    }
  }

  /** The code editor keeps its caret through a change of the note; the field that waits for it puts it at its end. */
  followChange(): void {
    if (this.waitingField) this.followSelection();
    // A cell that is drawn anew takes its code along, and the browser the focus. The code editor has yet to hear of it.
    const { code } = this;
    if (code?.editor.dom.matches('.cm-focused') && document.activeElement === document.body) code.focus();
  }

  selectNode(): void {
    if (!this.view.editable || this.selected) return;
    this.selected = true;
    this.dom.classList.add('selected');
    // A web view gives no focus to what a finger touches inside a selection: the layer passes it on.
    this.dom.classList.toggle('covered', platform.getIsMobile());
    this.drawPresence();
  }

  deselectNode(): void {
    if (!this.selected) return;
    this.selected = false;
    this.dom.classList.remove('selected', 'covered');
    this.drawPresence();
  }

  /** All of the note is selected: a click on the code ends that first, where one can write. */
  cover(): void {
    this.selectNode();
    if (this.selected) this.dom.classList.add('covered');
  }

  stopEvent(event: Event): boolean {
    const { view } = this;
    const { selection } = view.state;
    const isInside = this.dom.contains(getSelection()?.focusNode ?? null);
    // The browser tells of the clipboard where the page's selection begins. That can be the note's, from here on into the
    // text, or around the whole block where nothing can be written.
    const isOfNote = selection instanceof NodeSelection || (selection instanceof AllSelection && !isInside);
    if (event instanceof ClipboardEvent && (view.hasFocus() || isOfNote)) return false;
    return isInBlockHandle(event.target) ? stopsHandleEvent(event) : !/^drag(start|end)$/.test(event.type);
  }

  ignoreMutation(): boolean {
    return true;
  }

  destroy(): void {
    this.destroyed = true;
    VisibilityObserver.unobserve(this.dom);
    eventBus.off('codeLooksChange', this.themePlainCode);
    nodeViewInstances.remove(this);
    this.presence.destroy();
    if (this.code) {
      const { editor, destroy } = this.code;
      const { view } = this;
      // The writer goes on where the note's caret is.
      if (editor.hasFocus) {
        // An input method that has just been left takes its half word along to where the focus goes next.
        const isWordLeft = browserChecks.isWebKit && editor.compositionStarted;
        // Taken out with the focus or half a word, it would leave Safari's engine without an input method.
        leaveWord(editor.contentDOM);
        queueMicrotask(() => {
          if (!isWordLeft && !view.isDestroyed && document.activeElement === document.body) view.focus();
        });
      }
      destroy();
      editor.destroy();
    }
    this.toolbarRoot.destroy();
  }

  focus(): void {
    if (this.code && !this.waitingField) {
      this.code.focus();
      return;
    }
    this.waitingField ??= new WaitingField(this.container, codeText(this.node), this.writeWhileWaiting);
    this.waitingField.focus();
    void this.load();
  }

  selectAll(): void {
    if (this.code?.editor.hasFocus) this.code.selectAll();
  }

  takeInTypedText(): void {
    this.code?.takeInTypedText();
  }

  /** The note's caret has gone elsewhere. */
  leave(): void {
    const { code, view, waitingField } = this;
    // A command has moved the caret: what is typed next belongs where it is now.
    // The code editor says that it has no focus while a dialog of the host has the window's, yet gets it back.
    const getsKeys = code?.editor.contentDOM === document.activeElement || waitingField?.hasFocus;
    if (getsKeys && !this.holdsSelection()) view.focus();
    setTimeout(() => {
      if (code && !this.destroyed && !code.editor.hasFocus) code.resetCaret();
    });
  }

  scrollToCaret(): void {
    this.code?.scrollToCaret();
  }

  codeLines(): CodeFragment[][] | undefined {
    return this.code?.codeLines();
  }

  codeRows(): number[] | undefined {
    return this.code?.codeRows();
  }

  formatCode = async (): Promise<void> => {
    const { code, node } = this;
    if (platform.getIsMobile() || !code || !this.editable) return;
    this.track(EventLabel.CodeFormatting);
    try {
      const { formatCode } = await import('./format/formatCode');
      const formatted = await formatCode(node.attrs.meta?.lang, codeText(node));
      if (!this.destroyed && this.editable && this.node === node) code.setContent(formatted);
    } catch (error) {
      log.error('formatCode 失败', error);
    }
  };

  private track(label: string): void {
    analyticsHelper(label, EventAction.BlockEditorCode);
  }

  private holdsSelection(): boolean {
    const { $from, $to } = this.view.state.selection;
    // An equal node may have taken the place of ours, unnoticed.
    return $from.depth > 0 && $from.sameParent($to) && $from.before() === this.getPos();
  }

  /** Fetches the code editor, once, and its toolbar. */
  private load(): Promise<void> {
    this.loading ??= import('./editor/codeEditor').then(
      ({ openCodeEditor }) => {
        if (this.destroyed) return;
        keepingPlace(this.view, () => this.open(openCodeEditor));
        // It guesses how high wrapped lines are until they are in the window, and looks when it is asked for a height.
        keepingPlace(this.view, () => {
          this.code?.editor.requestMeasure();
          this.code?.editor.lineBlockAtHeight(0);
        });
      },
      error => {
        this.loading = undefined;
        log.error('code editor not loaded', error);
      },
    );
    return this.loading;
  }

  private open(openCodeEditor: typeof import('./editor/codeEditor').openCodeEditor): void {
    const settings = {
      readOnly: !this.editable,
      dom: this.container,
      toolbar: this.toolbar,
      domEventHandlers: this.editorEvents(),
      onDispatch: this.publishCaret,
      onLanguage: () => {
        if (this.printed) this.draw();
      },
    };
    this.code = openCodeEditor(settings, this.node, this.view, this.getPos);
    this.plain?.dom.remove();
    this.plain = undefined;
    // It asks for its height at once. Left to the next frame, the text below would jump there and back.
    this.code.editor.lineBlockAtHeight(0);
    this.code.marks.update(this.decorations, this.innerDecorations);
    this.draw();
    void this.endWaiting();
    import('./toolbox/CodeBlockToolbox').then(
      toolbox => {
        this.toolbox = toolbox;
        if (!this.destroyed) this.draw();
      },
      error => log.error('code toolbar not loaded', error),
    );
  }

  private readonly writeWhileWaiting = ({ from, to, text }: TextChange, caret: number) => {
    const pos = this.getPos();
    const { tr, schema } = this.view.state;
    if (pos === undefined || !this.editable) {
      this.waitingField?.show(codeText(this.node));
      return;
    }
    const start = pos + 1;
    tr.replaceWith(start + from, start + to, text ? schema.text(text) : []);
    this.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, start + caret)));
  };

  private async endWaiting(): Promise<void> {
    const { waitingField, code } = this;
    if (!waitingField || !code) return;
    const { anchor, head, hadFocus } = await waitingField.leave();
    this.waitingField = undefined;
    if (this.destroyed) return;
    code.editor.dispatch({ selection: { anchor, head } });
    // The note's caret may have gone on while the code editor was on its way.
    if (hadFocus) (this.holdsSelection() ? code.editor : this.view).focus();
  }

  private editorEvents() {
    // Where the app owns the clipboard, it hears of the keys and comes back with a command.
    const askHost = (name: 'copy' | 'cut' | 'pasteRequested') => (event: ClipboardEvent) => {
      if (!editorConfig.getConfig().clipboard.intercept) return false;
      event.preventDefault();
      if (name === 'pasteRequested') expectPaste(this.view);
      else copyBeforeNextKey(name);
      HostNotifier.send(name, name === 'pasteRequested' ? { plain: true } : undefined);
      return true;
    };
    const askForPaste = askHost('pasteRequested');
    /** The code editor would put nothing, as of a picture, in the place of what is selected. */
    const hasNoText = ({ clipboardData }: ClipboardEvent) =>
      !!clipboardData && !['text/plain', 'text/uri-list'].some(type => clipboardData.getData(type));
    return {
      focus: () => {
        pageCommands()?.execCommand('virtualselection', false);
        return false;
      },
      copy: askHost('copy'),
      cut: askHost('cut'),
      paste: (event: ClipboardEvent) => askForPaste(event) || hasNoText(event),
    };
  }

  /** Others see where in the code the writer is. */
  private readonly publishCaret: CodeEditorSettings['onDispatch'] = ({ state }, tr) => {
    const pos = this.getPos();
    if (pos === undefined || !storeSelectors.isNoteShared()) return;
    const { anchor, head } = state.selection.main;
    tr.setMeta(pluginKeys.remoteCursor, {
      localAwarenessInfo: {
        anchor: pos,
        head: pos + (tr.doc.nodeAt(pos)?.nodeSize ?? 0),
        type: AwarenessInfoType.NODE,
        detail: { cmSelectionAnchor: anchor, cmSelectionHead: head },
      },
    });
  };

  followAccess(): void {
    const { editable } = this.view;
    if (this.editable === editable) return;
    this.editable = editable;
    const { code } = this;
    const field = code?.editor.contentDOM;
    if (!editable && field && field === document.activeElement)
      // Meanwhile one may have clicked beside the code.
      goOnAfterLock(
        noteLives.current,
        this.view.dom,
        platform.getIsMobile(),
        () => !this.destroyed && (this.holdsSelection() ? this : this.view).focus(),
      );
    code?.readOnly(!editable);
    this.draw();
  }

  /** Who clicks into the code before its editor has come can write at once. */
  private readonly onPlainClick = ({ clientX, clientY }: MouseEvent) => {
    const { plain, view } = this;
    const pos = this.getPos();
    // A drag has selected something to copy.
    if (!plain || pos === undefined || !this.editable || !getSelection()?.isCollapsed) return;
    const caret = pos + 1 + plain.offsetAt(clientX, clientY);
    this.focus();
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, caret)));
    this.followSelection();
  };

  /** The block's edge, and the layer over it, belong to the code: the browser's caret would be nowhere. */
  private readonly onFrameClick = (event: MouseEvent) => {
    const { code, view, layer, dom, container } = this;
    const { clientX, clientY } = event;
    const target = event.target as globalThis.Node;
    if ((target !== dom && target !== container && !layer.contains(target)) || isInBlockHandle(target))
      return;
    if (!code) {
      this.onPlainClick(event);
      return;
    }
    if (code.editor.hasFocus && !(view.state.selection instanceof NodeSelection)) return;
    const anchor = code.editor.posAtCoords({ x: clientX, y: clientY }, false);
    code.editor.dispatch({ selection: { anchor } });
    code.editor.focus();
  };

  private draw(): void {
    const { node, dom, view } = this;
    const { opened, printMode, aiRequestId, aiBlockId, meta } = node.attrs;
    dom.classList.toggle('collapsed', opened === FoldState.Close && !printMode);
    dom.classList.toggle('printMode', !!printMode);
    for (const [name, id] of Object.entries({ airequestid: aiRequestId, aiblockid: aiBlockId })) {
      if (id) dom.setAttribute(name, id);
    }
    const { lineWrap, showLine } = { lineWrap: false, showLine: true, ...meta };
    this.plain?.update(codeText(node), { lineWrap: !!lineWrap || !!printMode, showLine: !!showLine });
    this.drawPresence();
    this.printed?.remove();
    this.printed = printMode ? this.code?.printed(!!showLine) : undefined;
    if (this.printed) this.container.append(this.printed);
    if (!this.toolbox || !this.code) return;
    const { CodeBlockToolbox } = this.toolbox;
    this.toolbarRoot.render(
      <CodeBlockToolbox
        view={view}
        node={node}
        getPos={this.getPos}
        cm={this.code}
        editable={this.editable}
        formatCode={this.formatCode}
      />,
    );
  }

  private drawPresence(): void {
    // A caret inside the code is drawn there.
    const decorations = this.decorations.filter(({ spec }) => !spec.awareness?.localAwarenessInfo?.detail);
    this.presence.update({ node: this.node, decorations, selected: this.selected });
  }
}
