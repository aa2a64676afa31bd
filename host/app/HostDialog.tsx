import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { DialogAnswer, DialogName, DialogRequest } from '../../src/common/host/PlatformCapabilitiesApp';
import { uniqueKey } from '../../src/common/store/uniqueKey';
import type { Ask } from '../programs/dialogs';

interface OpenDialog {
  key: string;
  kind: DialogName;
  request: DialogRequest;
  answer: (answer: DialogAnswer) => void;
}

/**
 * The dialog that is open, to be drawn, and what opens one. The next waits until this one is answered: only a
 * message, such as that something is being made, gives way.
 */
export function useDialog(): [dialog: ReactNode, ask: Ask] {
  const [[open], setWaiting] = useState<OpenDialog[]>([]);
  const ask = useCallback<Ask>(
    (kind, request) =>
      new Promise(resolve => {
        const key = uniqueKey();
        const answer = (given: DialogAnswer) => {
          setWaiting(waiting => waiting.filter(dialog => dialog.key !== key));
          resolve(given);
        };
        setWaiting(waiting => [
          ...waiting.filter(dialog => dialog.kind !== 'showActionNotification'),
          { key, kind, request, answer },
        ]);
      }),
    [],
  );
  return [open && <HostDialog {...open} key={open.key} />, ask];
}

/** The dialogs that the native app draws for the page: an alert, a menu, a form, a message with an action. */
function HostDialog({ kind, request, answer }: Omit<OpenDialog, 'key'>) {
  // It tells what happens: there is nothing to cancel, and without an action nothing to agree to.
  const isMessage = kind === 'showActionNotification';
  const dialog = useRef<HTMLDialogElement>(null);
  useLayoutEffect(() => {
    const shown = dialog.current!;
    shown.showModal();
    // Only one that is closed, not just removed, gives the focus back.
    return () => shown.close();
  }, []);
  const confirm = (event: React.FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const fields = Object.fromEntries(new FormData(event.currentTarget));
    const values = Object.fromEntries(Object.entries(fields).map(([id, value]) => [id, { value }]));
    if (kind === 'showFormDialog') answer({ result: 'submitted', values });
    else answer({ result: isMessage ? 'action' : 'confirmed' });
  };
  const options = request.options ?? [];
  const title = request.titleText ?? request.messageText;
  return (
    <dialog ref={dialog} onCancel={() => answer({ result: 'cancelled' })}>
      <form onSubmit={confirm}>
        {title && <h2>{title}</h2>}
        {request.bodyText && <p>{request.bodyText}</p>}
        {request.formElements?.map(element =>
          element.type === 'textInput' ? (
            <label key={element.id}>
              {element.label}
              <input name={element.id} defaultValue={element.initialValue} required={element.isRequired} />
            </label>
          ) : (
            <p key={element.content}>{element.content}</p>
          ),
        )}
        {options.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            className="choice"
            onClick={() => answer({ result: 'selected', selectedOptionId: id })}
          >
            {label}
          </button>
        ))}
        <footer>
          <button type="button" onClick={() => answer({ result: 'cancelled' })}>
            {request.cancelText ?? (isMessage ? 'Close' : 'Cancel')}
          </button>
          {options.length === 0 && (!isMessage || request.actionText) && (
            <button type="submit" className="primary">
              {request.submitText ?? request.confirmText ?? request.actionText ?? 'OK'}
            </button>
          )}
        </footer>
      </form>
    </dialog>
  );
}
