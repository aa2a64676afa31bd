/**
 * Every address of the installation that is built into the pages. Those under `.example`, and the partner
 * code, are placeholders: set them before shipping.
 * The user's own service is not among them, as the app names it in each setup.
 */
export const deployment = {
  /** The product's site: the guide to the AI, its report form and agreement, the page on related content. */
  webSite: 'https://www.corvanta.example',
  stagingWebSite: 'https://stage-www.corvanta.example',
  helpSite: 'https://help.corvanta.example',
  /** Says whether the desktop client writes with the AI in mind maps. */
  configHost: 'config.corvanta.example',
  stagingConfigHost: 'stage-config.corvanta.example',
  /** The service of a mind map whose app names none, and under which an Android app serves the pages. */
  serviceHost: 'app.corvanta.example',
  /** The origin under which an app serves the pages from the device. */
  localPageOrigin: 'https://local.corvanta.example',
  /** A service host that holds this domain is the international service. */
  internationalDomain: 'corvanta.example',
  /** The service host of the Morvelin edition. */
  morvelinHost: 'app.morvelin.example',
  /** The collaboration service of the older editor, for an app that names none. */
  collaborationService: 'wss://rte.corvanta.example',
  /** The template services, for an app that names none. */
  templateService: 'https://template.corvanta.example',
  morvelinTemplateService: 'https://template.morvelin.example',
  /** Part of the address of the video site whose embedded player starts unless it is told not to. */
  selfStartingVideoSite: 'bilibili.com',
  /** Where the gallery asks for the pages of the document library. */
  staticSite: 'https://static.corvanta.example',
  /** Names the installation to that library. */
  libraryPartnerCode: 'note_000000000000000000000000_000000000',
};
