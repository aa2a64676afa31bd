/*
 * Puts a modal question into a holder element of its own, either in this document or in the page
 * that frames it. Opening copies the theme's variables onto the holder, renders the dialog there
 * and disables the feature switch; `destroy` on the returned handle takes all of that back. The
 * buttons only call the handlers they were given, so it is the caller who has to call `destroy`
 * after an answer. The end of the current note life calls it as well.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { featureSwitch } from '../../../base/config/featureSwitch';
import { noteLives } from '../../../base/editor/noteLives';
import { parentDocument } from '../../../base/page/domNodes';
import { LazyRoot } from '../../../base/views/LazyRoot';

export interface ConfirmDialogProps {
  title: string;
  /**
   * Stands inside a paragraph, so it should be text or inline elements.
   */
  content: ReactNode;
  okText: string;
  cancelText: string;
  okButtonProps: { onClick: () => void };
  /**
   * Answers the cancel button, the × and the Escape key alike, the last through the dialog's
   * `cancel` event.
   */
  cancelButtonProps: { onClick: () => void };
}

/** The dialog brings its looks along: it may stand in the page that frames ours, which has none of them. */
const looks = `
.confirm-dialog { box-sizing: border-box; width: min(400px, 100vw - 32px); padding: 0; border: 0;
  border-radius: var(--radius-large); background: var(--popover-bg-color); box-shadow: var(--dialog-shadow);
  color: var(--main-color); font: var(--font-size) / 1.5 var(--interface-font) }
.confirm-dialog::backdrop { background: rgb(0 0 0 / 40%) }
.confirm-dialog > * { margin: 0; padding: 14px 20px; font: inherit }
.confirm-dialog > div { display: flex; align-items: center; justify-content: flex-end; gap: 8px }
.confirm-dialog > :first-child { border-bottom: 1px solid var(--border-color) }
.confirm-dialog > :last-child { padding-top: 0 }
.confirm-dialog h2 { flex: 1; margin: 0; font: inherit; font-weight: 600 }
.confirm-dialog button { min-height: var(--control-height); padding: 0 16px; border: 0; border-radius: var(--radius);
  background: var(--hover-bg-color); color: inherit; font: inherit; cursor: pointer }
.confirm-dialog button:focus-visible { outline: none; box-shadow: var(--focus-ring) }
.confirm-dialog .button-close { margin-right: -8px; padding: 0 8px; background: none; font-size: 20px }
.confirm-dialog .button-ok { background: var(--error-color); color: #fff }`;

function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, content, okText, cancelText, okButtonProps, cancelButtonProps } = props;
  const dialog = useRef<HTMLDialogElement>(null);
  const cancel = useRef<HTMLButtonElement>(null);
  // `showModal` needs an element that is already in a document, hence the effect. Rendering the
  // dialog with an `open` attribute instead would give neither the backdrop nor the block on the
  // page behind it.
  useEffect(() => {
    dialog.current?.showModal();
    // What loses nothing is first at hand.
    cancel.current?.focus();
  }, []);
  return (
    <>
      <style>{looks}</style>
      <dialog
        ref={dialog}
        className="confirm-dialog"
        aria-labelledby="dialog-component-title"
        aria-describedby="dialog-component-description"
        onCancel={cancelButtonProps.onClick}
      >
        <div id="dialog-component-title">
          <h2>{title}</h2>
          <button type="button" className="button-close" {...cancelButtonProps}>
            ×
          </button>
        </div>
        <p id="dialog-component-description">{content}</p>
        <div>
          <button ref={cancel} type="button" className="button-cancel" {...cancelButtonProps}>
            {cancelText}
          </button>
          <button type="button" className="button-ok" {...okButtonProps}>
            {okText}
          </button>
        </div>
      </dialog>
    </>
  );
}

/** The page that frames ours, where it can show a dialog. */
function outermostPage(): Document {
  // The test is made on an element of the parent page, because that is where the dialog would be
  // created. When we aren't framed, have no parent document or find no `showModal` there, our own
  // document is used.
  const parent = document.body.classList.contains('framed') && parentDocument();
  return parent && 'showModal' in parent.createElement('dialog') ? parent : document;
}

/** Asks before something is lost. While the dialog is open nothing can be undone behind it. */
export class ConfirmDialogHandle {
  /**
   * Private, so that a handle can only come from `open` and always belongs to a dialog that was
   * set up completely.
   */
  private constructor(readonly destroy: () => void) {}

  static open(options: ConfirmDialogProps): ConfirmDialogHandle {
    const page = outermostPage();
    const holder = page.body.appendChild(page.createElement('div'));
    // The values are read from our own body, and only once: a theme that changes while the dialog
    // is open doesn't reach it.
    const theme = getComputedStyle(document.body);
    // Finds the variables in the style text itself, so a new one is copied without a list to
    // maintain. The pattern takes lower-case letters and hyphens only; a name with a digit would
    // be cut off before it. Repeated names just set the same value again.
    for (const name of looks.match(/--[a-z-]+/g) ?? [])
      holder.style.setProperty(name, theme.getPropertyValue(name));
    const root = new LazyRoot(holder);
    root.render(<ConfirmDialog {...options} />);
    featureSwitch.disable();
    // Unties first, so that the end of the note life can't call this again. The dialog is closed
    // while it is still in the page, then the holder goes, and the React root last.
    const destroy = () => {
      untie();
      featureSwitch.enable();
      holder.querySelector('dialog')?.close();
      holder.remove();
      root.destroy();
    };
    // `destroy` uses `untie` above its declaration, which works because it doesn't run until this
    // line has finished.
    const untie = noteLives.current.onEnd(destroy);
    return new ConfirmDialogHandle(destroy);
  }
}
