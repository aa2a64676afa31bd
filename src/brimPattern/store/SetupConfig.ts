import type { SetupConfig as PageConfig, UserSection } from '../../common/host/mediator/SetupConfig';

export interface TemplateUser extends UserSection {
  userName?: string;
  isBusinessAdmin?: number;
}

interface TemplatesSection {
  enabled?: boolean;
  /** Of the service that keeps the user's own templates. */
  url?: string;
  /** The manager draws its list into the page. */
  embedded?: boolean;
  /** The page has an element for that list. */
  id?: string;
  /** False lets anybody rename and delete what isn't public. */
  sanityChecksEnabled?: boolean;
  /** The gallery is opened for a new user's first note. */
  nux?: boolean;
  /** Where the document library answers, if not at the installation's own address. */
  staticSite?: string;
}

/** The host's setup payload, with what only the gallery and the manager read of it. */
export interface SetupConfig extends PageConfig {
  deviceType?: string;
  isDualScreenDevice?: boolean;
  user?: TemplateUser;
  templates?: TemplatesSection;
  abtests?: { preview?: { abTestID?: string | number; groupName?: string } };
}
