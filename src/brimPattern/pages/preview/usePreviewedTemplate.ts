/*
 * Loads one template from the store and keeps the outcome together with the key it was loaded for.
 * An effect asks again after 300 ms while the store has no such template, and ends with either a
 * template and a note or `hasFailed`.
 */
import { useEffect, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { useGallery } from '../../gallery/galleryContext';
import { notesOf, type TemplateNoteRef, type TemplateRecord } from '../../store/catalogue/catalogueTypes';

interface Previewed {
  key: string;
  template?: TemplateRecord;
  note?: TemplateNoteRef;
  isSetUp?: boolean;
  hasFailed?: boolean;
}

/**
 * The template with its notes' texts, for as long as `key` stays. The device may not know it yet: then it is
 * asked for until it does.
 */
export function usePreviewedTemplate(templateId: number | undefined, key: string | undefined) {
  const { store } = useGallery();
  const [last, setLast] = useState<Previewed>();
  // Compared while rendering, so a new key shows nothing of the old template even before the
  // effect has run.
  const previewed: Partial<Previewed> = last && last.key === key ? last : {};
  // A failure holds until the key changes or the caller sets `hasFailed` back through `change`,
  // which starts the loading anew.
  const isDue = !previewed.template && !previewed.hasFailed;
  useEffect(() => {
    if (!store || !templateId || !key || !isDue) return;
    let isGone = false;
    let timer: ReturnType<typeof setTimeout>;
    const load = async () => {
      try {
        const template = await store.getTemplate(templateId, { waitForContent: true });
        if (isGone) return;
        if (!template) {
          timer = setTimeout(load, 300);
          return;
        }
        const note = notesOf(template.construction).find(({ content }) => content);
        if (!note) throw new Error('no note has a text');
        setLast({ key, template, note });
      } catch (error) {
        getLogger('template.sync').debug('[GET TEMPLATE ERROR]:', errorText(error));
        if (!isGone) setLast({ key, hasFailed: true });
      }
    };
    load();
    return () => {
      isGone = true;
      clearTimeout(timer);
    };
  }, [store, templateId, key, isDue]);

  // Merges into the newest state, and drops changes meant for a key that has been replaced
  // meanwhile.
  const change = (changes: Partial<Previewed>) =>
    setLast(before => (before && before.key === key ? { ...before, ...changes } : before));
  return { ...previewed, change };
}
