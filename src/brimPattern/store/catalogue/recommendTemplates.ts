import { parseJson } from '../../../common/text/parseJson';
import { ClientType } from '../service/TemplateServiceClient';
import { readTemplate, type SentTemplate, type TemplateRecord } from './catalogueTypes';
import type { GalleryTemplateStore } from './GalleryTemplateStore';

/** Marks in the device's catalogue what the service suggests to new users. A team gets no suggestions. */
export async function recommendTemplates(store: GalleryTemplateStore): Promise<void> {
  const { networkClient, localStore, config } = store;
  if (config.user?.businessID) return;
  const { templates } = await networkClient.getRecommendTemplates(ClientType.ANDROID);
  const sent: SentTemplate[] = parseJson(templates || '[]');
  const suggested = sent
    .flatMap(template => readTemplate(template) ?? [])
    .map((template, nuxOrder) => ({ ...template, isNux: true, nuxOrder }));
  await localStore.setTemplateCollection(({ items }) => ({
    lastPublicServiceFetch: Date.now(),
    // The list isn't whole: the next sync fetches all of it.
    productionversion: 0,
    items: [...new Map([...items, ...suggested].map(template => [template.templateId, template])).values()],
  }));
}

/** The suggestions, in the service's order. */
export async function listSuggestions(store: GalleryTemplateStore): Promise<TemplateRecord[]> {
  const templates = await store.listAllTemplates({ fast: true });
  return templates
    .filter(({ isNux }) => isNux)
    .sort((a, b) => (a.nuxOrder ?? 0) - (b.nuxOrder ?? 0))
    .slice(0, 8);
}
