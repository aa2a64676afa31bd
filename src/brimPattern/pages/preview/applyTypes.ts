import type { TemplateType } from '../../store/catalogue/catalogueTypes';

/** Keys of the page's texts. */
export const applyLabels: Record<TemplateType, string> = {
  NOTE: 'TemplatePreview.header.button.applyAsNote',
  NOTEBOOK: 'TemplatePreview.header.button.applyAsNotebook',
  SPACE: 'TemplatePreview.header.button.applyAsSpace',
};

/** What a template can become, the usual last: a team has no spaces of its own. */
export function applyTypes(type: TemplateType | undefined, isTeam: boolean): TemplateType[] {
  if (type === 'NOTEBOOK') return isTeam ? ['NOTEBOOK'] : ['NOTEBOOK', 'SPACE'];
  return type && Object.hasOwn(applyLabels, type) ? [type] : [];
}
