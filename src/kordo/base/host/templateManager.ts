/*
 * Hands the template link a function that gathers user, note and settings from the store and the
 * config when it is called, so the values are as fresh as the call.
 */
import { TemplateManagerLink } from '../../../common/host/TemplateManagerLink';
import { editorConfig } from '../config/editorConfig';
import { noteLives } from '../editor/noteLives';
import { editorStore } from '../store/editorStore';

export const templateManager = new TemplateManagerLink(() => {
  const { user, noteInformation } = editorStore.getState();
  const { debug, templates, locale, env, client } = editorConfig.getConfig();
  // Only null turns into undefined below; an empty title stays empty.
  const { guid, title, source } = noteInformation;
  const note = {
    ...noteInformation,
    guid: guid ?? undefined,
    title: title ?? undefined,
    source: source ?? undefined,
  };
  return { debug, templates, user, note, rte: { locale }, env: { ...env, client } };
}, noteLives);
