/*
 * Shows the popover that the store asks for, beside the selection: a menu for a locked block, or
 * one of the forms that take a pass phrase. The store's `type` picks the content, and a step to
 * another form is a dispatch that changes it. The forms share `PassphraseForm`, which runs the
 * caller's `submit` and shows what it answers. Locking and unlocking are asynchronous and work on
 * the view's selection, so what they depend on is read before the wait. On success `close`
 * dismisses the popover and moves on beside the block.
 */
import type { EditorView } from 'prosemirror-view';
import { type FormEvent, type ReactNode, useState } from 'react';
import { fieldInUse } from '../../common/dom/fieldInUse';
import { getLogger } from '../../common/log/loggers';
import form from '../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../common/ui/popover/FloatingPanel';
import { getEditorInstance } from '../base/editor/editorInstance';
import { noteLives } from '../base/editor/noteLives';
import { selectionRect } from '../base/geometry/selectionRect';
import { kordoL10n } from '../base/l10n/localizer';
import {
  type CryptPopoverState,
  dismissCryptPopover,
  showConfirmCryptPopover,
  showDeCryptPopover,
  showFullCryptPopover,
  showReCryptPopover,
} from '../base/store/actions';
import { dispatchToStore, type StoreState } from '../base/store/editorStore';
import { useStoreValue } from '../base/store/useStoreValue';
import { goOnBeside } from '../base/writer/leaveSelection';
import { typeText } from '../base/writer/typeText';
import { lockSelection, restoreText, unlockSelection } from './lockedText';
import { passphraseMemory } from './passphraseMemory';
import { lockedBefore, markupShownBy, selectedText, showText } from './shownText';

const popoverOf = (state: StoreState) => state.cryptPopover;
const t = (key: string, params?: Record<string, unknown>) => kordoL10n.t(key, params);

/** Who has had a text shown or hidden, or has let it be, writes on behind it. */
function close(): void {
  dispatchToStore(dismissCryptPopover());
  const view = getEditorInstance()?.view;
  if (view) goOnBeside(view, 'crypt');
}

/** Asks for what locks and unlocks text in the note. */
export function CryptPopover() {
  const popover = useStoreValue(popoverOf);
  const view = getEditorInstance()?.view;
  // Without a view there is nothing to anchor the panel to. The store hook has to stay above this
  // return.
  if (!popover.show || !view) return null;
  // Without a type the form for a new pass phrase opens. The type is also the content's key below,
  // so a change of type mounts a fresh form and nothing typed in the one before is carried over,
  // even between two uses of `Unlock`.
  const Content = contents[popover.type ?? 'FULL_POPOVER'];
  const label = popover.title || t('Encrypt note content');
  return (
    <FloatingPanel
      label={label}
      anchor={() => selectionRect(view)}
      context={view.dom}
      toggle=".svgarrowblock"
      onClose={close}
      note={{ lives: noteLives, close: () => dispatchToStore(dismissCryptPopover()) }}
    >
      <Content key={popover.type} {...popover} />
    </FloatingPanel>
  );
}

/** The popover stands for the selected block, which others may push along meanwhile. */
const endOfSelected = ({ state }: EditorView) => state.selection.to;

/** What a locked block's arrow offers. */
function Choices({ hint, ciphertext, options = [] }: CryptPopoverState) {
  // Two of the three ways need no pass phrase and end in `close`; the third hands over to a form.
  const choose = (type: CryptPopoverState['type']) => {
    const view = getEditorInstance()!.view;
    const to = endOfSelected(view);
    // Markup found here means that the text can go back into the note without being decrypted
    // again.
    const shown = markupShownBy(lockedBefore(view, to));
    if (type === 'DECRYPT_RECRYPT_POPOVER') showText(view, to, null);
    else if (shown !== undefined) restoreText(view, to, shown);
    else {
      // This replaces the menu with the form, so the function returns before `close`, which would
      // dismiss the form at once.
      dispatchToStore(
        showDeCryptPopover({ type, to, hint, ciphertext, title: t('Enter decryption passphrase') }),
      );
      return;
    }
    close();
  };
  return (
    <div
      role="menu"
      tabIndex={-1}
      className={form.choices}
      onKeyDown={({ key, target }) => {
        // Focus moves between sibling buttons. At either end there is no sibling, and it stays
        // where it is.
        const next = { ArrowDown: 'nextElementSibling', ArrowUp: 'previousElementSibling' } as const;
        if (key === 'ArrowDown' || key === 'ArrowUp')
          ((target as Element)[next[key]] as HTMLElement | null)?.focus();
      }}
    >
      {options.map(({ type, text }, index) => (
        <button
          key={type}
          type="button"
          role="menuitem"
          // biome-ignore lint/a11y/noAutofocus: the menu was opened to choose from it.
          autoFocus={index === 0}
          className={form.button}
          onClick={() => choose(type)}
        >
          {text}
        </button>
      ))}
    </div>
  );
}

interface PassphraseFormProps {
  title?: string;
  confirm: string;
  children?: ReactNode;
  /** Answers what is wrong, if anything. */
  submit: (passphrase: string) => Promise<string | undefined>;
}

/**
 * The frame that all pass phrase forms share. It keeps only the first field; further fields come
 * in as `children`, and their state stays with the caller, whose `submit` reads it.
 */
function PassphraseForm({ title, confirm, children, submit }: PassphraseFormProps) {
  const [passphrase, setPassphrase] = useState('');
  const [problem, setProblem] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const onSubmit = async (event: FormEvent) => {
    event.preventDefault();
    // The Enter key can send the form again while work is under way, so the busy flag is checked
    // here as well as on the button.
    if (!passphrase || isBusy) return;
    setBusy(true);
    // The field and its value are noted before the wait, because a successful `submit` closes the
    // popover and the field is out of use by then.
    const field = fieldInUse();
    const sent = field?.value ?? '';
    try {
      const refusal = await submit(passphrase);
      setProblem(refusal);
      // With "pass" sent and "passxy" in the field afterwards, "x" and "y" are typed into the
      // note. No refusal is not enough to go by: `KnownPassphrase` also answers nothing when it
      // puts a question instead, so the note must have the focus too.
      const view = getEditorInstance()?.view;
      // What was typed meanwhile was for the note, which has the keys now.
      if (!refusal && view?.hasFocus() && field?.value.startsWith(sent))
        for (const letter of field.value.slice(sent.length)) typeText(view, letter);
    } catch {
      // The log gets a fixed message without the error itself, and the form stays open with a
      // general one.
      getLogger('crypt').error('the text could not be locked or unlocked');
      setProblem(t('Unknown Error'));
    }
    // Reached after success, refusal and error alike, since the catch does not throw again;
    // otherwise the form would stay disabled.
    setBusy(false);
  };
  return (
    <form className={form.form} style={{ width: 320 }} onSubmit={onSubmit} aria-busy={isBusy}>
      <h2 className={form.title}>{title}</h2>
      <input
        type="password"
        // biome-ignore lint/a11y/noAutofocus: the form was opened to give a pass phrase.
        autoFocus
        autoComplete="off"
        className={form.input}
        aria-label={t('Please enter passphrase')}
        aria-invalid={Boolean(problem)}
        placeholder={t('Please enter passphrase')}
        value={passphrase}
        onChange={event => setPassphrase(event.target.value)}
      />
      {children}
      {problem && (
        <p role="alert" className={form.error}>
          {problem}
        </p>
      )}
      <div className={form.actions}>
        <button type="button" className={form.button} onClick={close}>
          {t('Cancel')}
        </button>
        <button type="submit" className={`${form.button} ${form.primary}`} disabled={!passphrase || isBusy}>
          {confirm}
        </button>
      </div>
    </form>
  );
}

/**
 * An empty, false or null hint shows nothing at all.
 */
function Hint({ hint }: { hint?: string | false | null }) {
  return hint ? <p className={form.hint}>{t('crypto-hint-plain', { HINT: hint })}</p> : null;
}

/** A new pass phrase, given twice, with a hint. */
function NewPassphrase({ title }: CryptPopoverState) {
  const [again, setAgain] = useState('');
  const [hint, setHint] = useState('');
  const submit = async (key: string) => {
    // Compared exactly and before anything is remembered, so a slip changes neither the memory nor
    // the note.
    if (again !== key) return t('Not match');
    const { view } = getEditorInstance()!;
    // Read before the first wait: the selection may move while the pass phrase is being
    // remembered, and `lockSelection` is told which text was meant.
    const selected = selectedText(view.state);
    // Once the text is locked, the next key belongs to the note, and the next text gets the same pass phrase.
    await passphraseMemory({ type: 'set', options: { key, hint } })();
    // The pass phrase is already remembered at this point, so even if locking fails the next
    // request asks for the known one.
    if (!(await lockSelection(view, key, hint, selected))) return t('Unknown Error');
    close();
  };
  return (
    <PassphraseForm title={title} confirm={t('Confirm')} submit={submit}>
      <input
        type="password"
        autoComplete="off"
        className={form.input}
        aria-label={t('Re-enter passphrase')}
        placeholder={t('Re-enter passphrase')}
        value={again}
        onChange={event => setAgain(event.target.value)}
      />
      <input
        className={form.input}
        aria-label={t('Input hint')}
        placeholder={t('Input hint')}
        value={hint}
        onChange={event => setHint(event.target.value)}
      />
      <p className={form.hint}>{t('CRYPT_WARNING')}</p>
    </PassphraseForm>
  );
}

/** The pass phrase that the user has chosen before. */
function KnownPassphrase({ title, ...request }: CryptPopoverState) {
  // The rest of the request is passed on if the pass phrase differs, so the following step knows
  // what it was about; the title is left out.
  const hint = passphraseMemory({ type: 'hint' });
  const submit = async (key: string) => {
    const { view } = getEditorInstance()!;
    // Taken before the check of the pass phrase, which gives the user time to select something
    // else.
    const selected = selectedText(view.state);
    // Nothing is locked until the pass phrase matches the remembered one. A different one is no
    // error but leads to `OtherPassphrase`.
    if (await passphraseMemory({ type: 'verify', options: { key } })()) {
      if (!(await lockSelection(view, key, hint || '', selected))) return t('Unknown Error');
      close();
    } else dispatchToStore(showConfirmCryptPopover(request));
    // Both ways out answer undefined, so the form shows no problem: either the popover has closed
    // or another content takes its place.
    return undefined;
  };
  return (
    <PassphraseForm title={title} confirm={t('Confirm')} submit={submit}>
      <Hint hint={hint} />
    </PassphraseForm>
  );
}

/** Another pass phrase than before may be a slip. */
function OtherPassphrase({ title, ...request }: CryptPopoverState) {
  // The first button goes back to the form for the known pass phrase. The second goes to the one
  // for a new pass phrase, where it must be given twice and then takes the place of the remembered
  // one.
  return (
    <div className={form.form} style={{ width: 320 }}>
      <h2 className={form.title}>{title}</h2>
      <p className={form.hint}>{t('The encryption passphrase you entered is different')}</p>
      <button
        type="button"
        // biome-ignore lint/a11y/noAutofocus: the question was put to be answered.
        autoFocus
        className={`${form.button} ${form.primary}`}
        onClick={() => dispatchToStore(showReCryptPopover(request))}
      >
        {t('Try to enter the passphrase again')}
      </button>
      <button
        type="button"
        className={form.button}
        onClick={() => dispatchToStore(showFullCryptPopover(request))}
      >
        {t('Use a new passphrase')} ({t('NOT RECOMMENDED')})
      </button>
    </div>
  );
}

function Unlock({ type, title, hint }: CryptPopoverState) {
  // The type decides both the button's label and what is done with the text: put back into the
  // note for good, or only shown.
  const isForGood = type === 'DECRYPT_PERMANENT_POPOVER';
  const submit = async (passphrase: string) => {
    const { view } = getEditorInstance()!;
    // A false answer keeps the form open with a message, so that the user can try another pass
    // phrase.
    if (!(await unlockSelection(view, passphrase, isForGood ? restoreText : showText))) return t('Invalid');
    close();
  };
  return (
    <PassphraseForm title={title} confirm={t(isForGood ? 'Decrypt' : 'Reveal')} submit={submit}>
      <Hint hint={hint} />
    </PassphraseForm>
  );
}

/**
 * One content for each popover type; a new type needs an entry here. `DECRYPT_RECRYPT_POPOVER` has
 * one too, though `Choices` settles that choice itself without opening a form.
 */
const contents = {
  OPTIONS_POPOVER: Choices,
  FULL_POPOVER: NewPassphrase,
  RECRYPT_POPOVER: KnownPassphrase,
  CONFIRM_POPOVER: OtherPassphrase,
  DECRYPT_REVEAL_POPOVER: Unlock,
  DECRYPT_PERMANENT_POPOVER: Unlock,
  DECRYPT_RECRYPT_POPOVER: Unlock,
};
