/*
 * Lists what the user can do with a template, each action with its translated label and a function
 * that carries it out. The functions go through the mediator: applying and the two dialogs are
 * commands, sharing is a notice. `canEdit` decides whether renaming and deleting are offered at
 * all.
 */
import { managerL10n } from '../../app/managerL10n';
import type { TemplateItem } from '../../store/templateTypes';
import type { ViewProps } from './viewContext';

export interface ItemAction {
  id: 'apply' | 'rename' | 'share' | 'delete';
  label: string;
  /** The host's name of the picture beside it. */
  icon: string;
  isDestructive?: boolean;
  run: () => void;
}

/** Own templates are their maker's to change, those of a team its administrators'. */
export function canEdit(template: TemplateItem, view: Partial<ViewProps>): boolean {
  // An administrator's rank that isn't given counts as none, and checks are on unless switched
  // off.
  const { businessID, isBusinessAdmin = 0, sanityChecksEnabled = true } = view;
  if (template.public) return false;
  // In a team `mine` isn't looked at, so a member can't rename even a template they made.
  return !sanityChecksEnabled || (businessID ? isBusinessAdmin > 0 : Boolean(template.mine));
}

/** What can be done with a template, as the client's own menus word it. */
export function itemActions(template: TemplateItem, view: ViewProps): ItemAction[] {
  const { mediator, client } = view;
  const { guid, description: title, access } = template;
  const isMobile = client === 'ios' || client === 'android';
  const noun = client === 'ios' ? 'Template' : 'template';
  // The finished phrase is the key for the translation: 'Rename Template' on iOS, 'Rename
  // template' on Android and 'Rename template…' elsewhere. A changed word here needs its
  // translations changed too.
  const label = (verb: string, opensDialog = false) =>
    managerL10n.t(`${verb} ${noun}${opensDialog && !isMobile ? '…' : ''}`);
  // Returns a function, so the dialog opens when the action is chosen and not while the menu is
  // being built.
  const dialog = (request: object) => () => void mediator.run('template-dialog', request);

  const apply: ItemAction = {
    id: 'apply',
    label: label('Apply'),
    icon: 'note',
    run: () => void mediator.run('template-apply', { template: { guid } }),
  };
  const rename: ItemAction = {
    id: 'rename',
    label: label('Rename', true),
    icon: 'edit',
    run: dialog({ type: 'update', title, guid, access }),
  };
  const share: ItemAction = {
    id: 'share',
    label: label('Share'),
    icon: 'share',
    run() {
      mediator.notifyAsync('analytics', { category: 'template', action: 'click_share', label: '' });
      mediator.notify('shareTemplate', { templateId: guid, type: 'custom', title });
    },
  };
  const remove: ItemAction = {
    id: 'delete',
    label: label('Delete', true),
    icon: 'delete',
    isDestructive: true,
    run: dialog({ type: 'delete', title, guid }),
  };
  // 'apply' has to stay first, because a plain click on an item runs the first action.
  return canEdit(template, view) ? [apply, rename, share, remove] : [apply, share];
}
