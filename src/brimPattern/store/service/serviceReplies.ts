/*
 * Ties each method name to the shape of its reply; `TemplateGrpcClient.call` accepts just these
 * names and casts the reply to the matching type without checking it.
 */
import type { Banner } from '../catalogue/catalogueTypes';

export interface TemplateStatistics {
  templateid: number;
  usagecount: number;
  previewcount: number;
}

/** What the gallery reads of each method's reply. Series and templates travel as JSON text. */
export interface ServiceReplies {
  /**
   * Optional because `toObject` leaves out a message that isn't set.
   */
  getAllSeriesV2: { result?: { seriesinfo: string; productionversion: number } };
  getIncrementalTemplatesV3: { result?: { templates: string; productionversion: number } };
  /**
   * The suffix "List" comes from `toObject`, not from the field's name.
   */
  getBanners: { bannersList: Banner[] };
  getSig: { sig: string };
  getRecommendTemplates: { templates: string };
  getTemplateStatistics: { statisticsList: TemplateStatistics[] };
  updateTemplateStatistics: object;
  incrementTemplateUsageCount: object;
}

export interface LibraryDocument {
  docId: string;
  title: string;
  cover?: string;
  url: string;
}

export interface LibraryPage {
  data?: { list?: LibraryDocument[] };
}
