/*
 * Shows the floating dialog in which a formula is written, with symbol buttons and a live preview.
 * The store says whether it is open, for an insert or an update, and with which source; the form
 * keeps the text being typed, and a map outside the components keeps drafts across closing and
 * reopening. On submit the text goes through the mathblock command, or below the selection if that
 * writes nothing. Success drops the drafts, hides the dialog and moves the caret on beside the
 * formula.
 */
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { type FormEvent, useEffect, useMemo, useRef, useState } from 'react';
import form from '../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { keepRange } from '../../base/document/keptRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { selectionRect } from '../../base/geometry/selectionRect';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { insertIntoTextInput } from '../../base/page/textFields';
import { hideMathDialog } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { goOnBeside } from '../../base/writer/leaveSelection';
import { type Snippet, sampleFormulas, symbolTabs } from './formulaSnippets';
import { insertFormulaBelow } from './mathBlockCommand';
import classes from './mathDialog.module.css';
import { typesetFormula } from './typesetFormula';

const dialogOf = (state: StoreState) => state.mathDialog;
const t = (key: string) => kordoL10n.t(`MathDialog.${key}`);

/**
 * Who has looked at a formula, or corrected it, writes on in the text beside it. Who presses its comments goes on with
 * those, which stand there while it is selected.
 */
function close(press?: MouseEvent): void {
  // Only a press within an aside leaves the selection alone. A call without a press, as from
  // finish, goes on beside the formula.
  dispatchToStore(hideMathDialog());
  const view = getEditorInstance()?.view;
  if (view && !(press?.target as Element | undefined)?.closest('aside')) goOnBeside(view, 'mathblock');
}

/** What a press beside the dialog has left half written, by what stood there: it waits until one comes back. */
const unfinished = new Map<string, string>();
// Drafts are found by source text alone, so one left from an earlier note would turn up in the
// next for a formula with the same source.
noteLives.onEveryEnd(() => unfinished.clear());

/**
 * Cancel, Escape and a successful submit come through here and drop all drafts. A press beside the
 * dialog goes to close alone, which keeps them.
 */
function finish(): void {
  unfinished.clear();
  close();
}

/** The list of all that the typesetter understands. */
const showHelp = () =>
  HostNotifier.send('openLink', {
    action: 'open',
    module: 'link',
    href: 'https://katex.org/docs/supported.html',
  });

/** Another may have moved it, or deleted it and brought it back: it is no longer selected then. */
function selectFormula({ state: { tr, doc }, dispatch }: EditorView, pos: number): void {
  // nodeAt gives null where no node starts. Then, as with another kind of node, the selection
  // stays as it is.
  if (doc.nodeAt(pos)?.type.name === 'mathblock') dispatch(tr.setSelection(NodeSelection.create(doc, pos)));
}

/** Where a formula is written, with its picture below. */
export function MathDialog() {
  const { show, type, latexText } = useStoreValue(dialogOf);
  const view = getEditorInstance()?.view;
  if (!show || !view) return null;
  return (
    <FloatingPanel
      label={t('title')}
      anchor={() => selectionRect(view)}
      context={view.dom}
      onClose={close}
      onEscape={finish}
      note={{ lives: noteLives, close: () => dispatchToStore(hideMathDialog()) }}
    >
      <FormulaForm key={`${type} ${latexText}`} view={view} type={type || 'insert'} latexText={latexText} />
    </FloatingPanel>
  );
}

/**
 * "function" is no key of symbolTabs, so snippetsOf falls through to the sample formulas and
 * translates their titles, simple by the key MathDialog.latex.title.simple. The other tabs follow
 * the order of the object's keys, so letter comes first and is the one open at the start.
 */
const tabs = [...Object.keys(symbolTabs), 'function'];
const snippetsOf = (tab: string): readonly Snippet[] =>
  symbolTabs[tab] ?? Object.entries(sampleFormulas).map(([title, tex]) => [t(`latex.title.${title}`), tex]);

interface FormulaFormProps {
  view: EditorView;
  type: string;
  latexText: string;
}

function FormulaForm({ view, type, latexText }: FormulaFormProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Read only when the form mounts. MathDialog keys the form by type and source, so opening a
  // formula with another source mounts a new form, which starts with that one's draft or source.
  const [tex, setTex] = useState(() => unfinished.get(latexText) ?? latexText);
  const [tab, setTab] = useState(tabs[0]);
  const formula = useMemo(() => typesetFormula(tex, t('parseError')), [tex]);
  // Blank input and TeX that the typesetter rejects can't be submitted. The preview uses the same
  // result, so a change is typeset once for both.
  const isReady = tex.trim() !== '' && formula.isValid;
  // Taken when the form opens, as the document may change while one types. The useState
  // initializer keeps the same range through later renders, and the effect below drops it on
  // unmount.
  const [edited] = useState(() => keepRange(view, view.state.selection.from, view.state.selection.to));
  useEffect(() => edited.drop, [edited]);
  // One goes on at the end of a formula that is there.
  useEffect(() => field.current?.setSelectionRange(-1, -1), []);

  const write = (snippet: string) => {
    // A press on a snippet button may have taken the focus from the field.
    field.current!.focus();
    insertIntoTextInput(field.current, snippet);
  };
  const submit = (event?: FormEvent) => {
    event?.preventDefault();
    // The disabled button doesn't stop Ctrl+Enter or Cmd+Enter, which call submit directly and
    // without an event.
    if (!isReady) return;
    const isGone = type === 'update' && edited.isGone;
    // The update command looks for its formula at the selection when the host edits none, so the
    // selection has to be back on it before the command runs.
    if (type === 'update' && !isGone) selectFormula(view, edited.from);
    const isWritten = !isGone && getEditorInstance()?.execCommand('mathblock', { type, latex: tex });
    // A formula that is gone skips the command, and the text goes in as a new one below the
    // selection, as it does when the command refuses. In a view that can't be edited this returns
    // false as well, and the dialog stays open with the text.
    if (isWritten || insertFormulaBelow(view, tex)) finish();
  };

  return (
    <form className={`${form.form} ${classes.dialog}`} onSubmit={submit}>
      <h2 className={form.title}>{t('title')}</h2>
      <textarea
        ref={field}
        // biome-ignore lint/a11y/noAutofocus: the writer asked for the dialog to write a formula.
        autoFocus
        className={`${form.input} ${classes.source}`}
        rows={3}
        spellCheck={false}
        aria-label={t('inputPlaceholder')}
        placeholder={t('inputPlaceholder')}
        value={tex}
        onChange={({ target }) => {
          setTex(target.value);
          // Filed under the source the form was opened with, not the present text, since reopening
          // looks the draft up by that.
          unfinished.set(latexText, target.value);
        }}
        onKeyDown={event => {
          // Enter alone stays a line break in the textarea.
          if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) submit();
        }}
      />
      <div role="tablist" className={classes.tabs}>
        {tabs.map(name => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={name === tab}
            className={name === tab ? `${classes.tab} ${classes.current}` : classes.tab}
            onClick={() => setTab(name)}
          >
            {t(`tabs.${name}`)}
          </button>
        ))}
      </div>
      <div role="tabpanel" aria-label={t(`tabs.${tab}`)} className={classes.snippets}>
        {snippetsOf(tab).map(([label, snippet]) => (
          <button
            key={label + snippet}
            type="button"
            className={classes.snippet}
            title={snippet}
            onClick={() => write(snippet)}
          >
            {label}
          </button>
        ))}
      </div>
      <output className={classes.preview} aria-label={t('previewTitle')}>
        {tex.trim() ? (
          <span
            className={formula.isValid ? undefined : form.error}
            // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter's own markup.
            dangerouslySetInnerHTML={{ __html: formula.html }}
          />
        ) : (
          <span className={form.hint}>{t('previewPlaceholder')}</span>
        )}
      </output>
      <div className={form.actions}>
        <button type="button" className={`${form.button} ${classes.help}`} onClick={showHelp}>
          {t('btn.help')}
        </button>
        <button type="button" className={form.button} onClick={finish}>
          {t('btn.cancel')}
        </button>
        <button type="submit" className={`${form.button} ${form.primary}`} disabled={!isReady}>
          {t('btn.confirm')}
        </button>
      </div>
    </form>
  );
}
