import type { TemplateItem } from '../../store/templateTypes';

export const templateListTypeConfig = {
  'community-templates': 'Template Gallery',
  'my-templates': 'My Templates',
};
export type ListType = keyof typeof templateListTypeConfig;

/** A collection or category of the gallery. */
export interface GalleryGroup {
  label: string;
  type: string;
}

export interface ListFilter {
  listType: ListType;
  text: string;
  group?: GalleryGroup;
}

const isOf = (group: GalleryGroup) => (entry: GalleryGroup) =>
  entry.label === group.label && entry.type.toLowerCase() === group.type;

export function filterTemplates(templates: TemplateItem[], { listType, text, group }: ListFilter) {
  const isGallery = listType === 'community-templates';
  return templates.filter(
    template =>
      Boolean(template.public) === isGallery &&
      (template.description ?? '').toLowerCase().includes(text.toLowerCase()) &&
      (!isGallery || !group || template.metadata?.some(isOf(group))),
  );
}

/** The collections and the categories that gallery templates name, each once. */
export function galleryGroups(
  templates: TemplateItem[],
): Record<'collections' | 'categories', GalleryGroup[]> {
  const groups = new Map<string, GalleryGroup>();
  for (const template of templates)
    for (const { label, type } of (template.public && template.metadata) || [])
      groups.set(`${type.toLowerCase()} ${label}`, { label, type: type.toLowerCase() });
  const all = [...groups.values()];
  return {
    collections: all.filter(({ type }) => type === 'collection'),
    categories: all.filter(({ type }) => type !== 'collection'),
  };
}
