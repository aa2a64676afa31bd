/*
 * Decides which templates a tab shows, and collects the groups by which the gallery can be
 * narrowed. A group that `galleryGroups` returns can be handed back to `filterTemplates` as its
 * filter; both leave the templates they are given unchanged.
 */
import type { GalleryGroup, TemplateItem } from '../../store/templateTypes';

export const templateListTypeConfig = {
  'community-templates': 'Template Gallery',
  'my-templates': 'My Templates',
};
export type ListType = keyof typeof templateListTypeConfig;

export type GalleryGroups = Record<'collections' | 'categories', GalleryGroup[]>;

export interface ListFilter {
  listType: ListType;
  text: string;
  group?: GalleryGroup;
}

/**
 * Only the entry's type is lower-cased. The group's must be so already, as it is when it comes
 * from `galleryGroups`.
 */
const isOf = (group: GalleryGroup) => (entry: GalleryGroup) =>
  entry.label === group.label && entry.type.toLowerCase() === group.type;

export function filterTemplates(templates: TemplateItem[], { listType, text, group }: ListFilter) {
  const isGallery = listType === 'community-templates';
  // A phone's keyboard puts a blank after each word.
  const wanted = text.trim().toLowerCase();
  // An empty text is included in any description, so it filters nothing. The group counts in the
  // gallery alone; a template without metadata fails it.
  return templates.filter(
    template =>
      Boolean(template.public) === isGallery &&
      (template.description ?? '').toLowerCase().includes(wanted) &&
      (!isGallery || !group || template.metadata?.some(isOf(group))),
  );
}

/** The collections and the categories that gallery templates name, each once; nothing if they name none. */
export function galleryGroups(templates: TemplateItem[]): GalleryGroups | undefined {
  const groups = new Map<string, GalleryGroup>();
  for (const template of templates)
    for (const entry of (template.public && template.metadata) || []) {
      const type = entry.type.toLowerCase();
      // 'Category' and 'category' with the label 'Work' share the key 'category Work'. Fields of
      // later entries win, while the group keeps the place of its first appearance.
      const key = `${type} ${entry.label}`;
      groups.set(key, { ...groups.get(key), ...entry, type });
    }
  if (groups.size === 0) return undefined;
  // Whatever type isn't 'collection' is listed among the categories.
  const all = [...groups.values()];
  return {
    collections: all.filter(({ type }) => type === 'collection'),
    categories: all.filter(({ type }) => type !== 'collection'),
  };
}
