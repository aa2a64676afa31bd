/*
 * Asks the user about creating, renaming or deleting a template and carries out the answer. The
 * host is asked first which native dialogs it has; without a fitting one, the request goes into
 * the store and the manager draws its own dialog. Both ways end in the same step, which creates
 * the template directly or runs a command of the mediator. As the host answers later, the note or
 * the store may have changed by then, and a stale answer is dropped.
 */
import { uniqueKey } from '../../../common/store/uniqueKey';
import { cutTo } from '../../../common/text/cutTo';
import type { TemplateItem } from '../store/templateTypes';
import { managerL10n } from './managerL10n';
import { setTemplateDialog } from './managerStore';
import { askHost, hostVersionOf } from './pageCapabilities';
import type { TemplateManagerApp } from './TemplateManagerApp';

export type DialogType = 'create' | 'update' | 'delete';

export interface DialogRequest {
  type: DialogType;
  title?: string;
  guid?: string;
  access?: TemplateItem['access'];
  /** The note has pictures or files, which may make it too large. */
  hasResources?: boolean;
  isBusinessNote?: boolean;
  /** Gives the editor its selection back. */
  restoreRange?: () => void;
}

/** What the user said: in a native form each value comes with its field. */
export interface DialogAnswer {
  result?: string;
  values?: { title?: { value?: string }; access?: { value?: TemplateItem['access'] } };
}

const verbs = { create: 'Save as', update: 'Rename', delete: 'Delete' };

/**
 * Builds the key from verb and noun, as in 'Rename team template'. Only a native dialog on iOS
 * gets the capital: 'Save as Template'. An unknown type gives an empty title.
 */
export function dialogTitle(type: DialogType, isTeam: boolean, isNative = false, client?: string): string {
  if (!Object.hasOwn(verbs, type)) return '';
  const noun = isTeam ? 'team template' : isNative && client === 'ios' ? 'Template' : 'template';
  return managerL10n.t(`${verbs[type]} ${noun}`);
}

export function deletionText(title: string, isTeam: boolean): string {
  const key = isTeam ? 'template-dialogs-team-delete-info' : 'template-dialogs-delete-info';
  // A title of exactly 40 characters is shown whole; a longer one is cut and gets an ellipsis.
  return managerL10n.t(key, { TITLE: title.length > 40 ? `${cutTo(title, 40)}…` : title });
}

/** Asks for a title, or whether to delete: in the host's own dialog where it has one. */
export async function showTemplateDialog(app: TemplateManagerApp, request: DialogRequest): Promise<void> {
  const { type, guid, access = 'private', hasResources, isBusinessNote, restoreRange } = request;
  if (!type) throw new Error('type required for template dialog');
  // The store is taken now, so that isStale can compare it with the one the app has when the
  // answer comes.
  const { isTeam, client, embedded, mediator, store } = app;
  const life = app.lives.current;
  // A new template is made of the note that was open; any other is the user's, whatever is open.
  const isStale = () => (type === 'create' ? life.isOver : app.store !== store || !app.enabled);
  const text = (key: string) => managerL10n.t(key);
  // An empty title counts as none: a creation then takes the note's title, the others a general
  // one.
  const title = request.title || (type === 'create' ? app.note.title : text('New Template')) || '';

  // Carries out a confirmed request. A value the dialog didn't return falls back to that of the
  // request.
  const act = (newTitle?: string, newAccess?: TemplateItem['access']): void => {
    if (type === 'create')
      app.createTemplate(
        newTitle?.trim() || app.note.title || text('New Template'),
        newAccess ?? access ?? 'private',
        isBusinessNote,
      );
    else if (type === 'delete') mediator.run('template-remove', { guid });
    else if (type === 'update') {
      // A template always has a title: without a new one it keeps its own.
      const description = newTitle?.trim() || title;
      // Nothing is sent when nothing changed: 'Plan ' for a template named 'Plan' is trimmed to
      // the same title.
      if (description === title && (newAccess ?? access) === access) return;
      mediator.run('template-update', { template: { guid, description, access: newAccess ?? access } });
    }
  };
  // Takes the host's answer. A deletion needs 'confirmed' even when embedded, so an unclear answer
  // never deletes.
  const onAnswer = ({ result, values }: DialogAnswer): void => {
    // An embedded form is only answered when the user saved it, in whatever words.
    const isYes = type === 'delete' ? result === 'confirmed' : result === 'submitted' || embedded;
    if (!isYes || isStale()) return;
    act(values?.title?.value, values?.access?.value);
    // A rename or deletion may still be valid after the note has changed, but the selection
    // belonged to the old note.
    if (!life.isOver) restoreRange?.();
  };
  // Sends the question by one of two ways. A host that isn't embedding gets a callback with the
  // request; an embedding one is notified and answers by calling a method of the mediator.
  const askNative = (
    capability: 'formDialog' | 'confirmAlert',
    notification: string,
    payload: Record<string, unknown>,
  ): void => {
    if (!embedded) {
      askHost(capability, payload, onAnswer);
      return;
    }
    const resolve = type === 'delete' ? 'resolveDeleteTemplate' : 'resolveUpdateTemplate';
    // Set before the notification, so that even an immediate answer finds it. There is one place
    // for each method, so a later request replaces the callback of an earlier one.
    mediator[resolve] = onAnswer;
    mediator.notify(notification, { ...payload, correlationId: uniqueKey() });
  };

  // Both are asked at once to wait only once. A failed query gives null, which leads to the
  // manager's own dialog.
  const [formDialog, confirmAlert] = await Promise.all([
    hostVersionOf('formDialog'),
    hostVersionOf('confirmAlert'),
  ]);
  // The note may have been closed during the wait.
  if (life.isOver) return;
  const titleText = dialogTitle(type, isTeam, true, client);
  if (type === 'delete' && confirmAlert === '1')
    askNative('confirmAlert', 'deleteTemplate', {
      titleText,
      bodyText: deletionText(title, isTeam),
      confirmText: text('Delete'),
      confirmType: 'destructive',
      cancelText: text('Cancel'),
    });
  else if ((type === 'create' || type === 'update') && formDialog) {
    const field = { type: 'textInput', id: 'title', label: text('Title'), isRequired: true };
    const warning = { type: 'warningText', content: text('template-dialogs-create-warning') };
    askNative('formDialog', 'updateTemplate', {
      isModal: true,
      titleText,
      titleIcon: 'template',
      formElements: [
        { ...field, initialValue: title },
        ...(type === 'create' && hasResources ? [warning] : []),
      ],
      submitText: text('Save'),
      cancelText: text('Cancel'),
    });
  } else
    setTemplateDialog({
      id: uniqueKey(),
      keepsScale: !embedded,
      type,
      isTeam,
      title,
      hasResources,
      // The manager's own form has no access field, so the access of the request stays.
      onSubmit: newTitle => act(newTitle),
      // Clearing the store's entry takes the dialog off the page. The selection comes back only if
      // the user returns to the note, not after a click elsewhere.
      onClose(isReturning) {
        setTemplateDialog(null);
        if (isReturning) restoreRange?.();
      },
    });
}
