type Sides = Partial<Record<'top' | 'right' | 'bottom' | 'left', number | string>>;

/** What the host lays over the page, and the space that the text keeps from its edges. */
export interface PositionInfo {
  scroll?: Sides;
  note?: Sides;
  offset?: { height?: number | string; width?: number | string };
}

export interface TemplateUser {
  userID?: string | number;
  displayName?: string;
  userName?: string;
  authToken?: string;
  businessAuthToken?: string;
  serviceHost?: string;
  shardID?: string;
  /** The user's team, if any. */
  businessID?: number;
  accountType?: string;
  isBusinessAdmin?: number;
}

export interface TemplateNote {
  guid?: string;
  title?: string;
  source?: string;
  shareKey?: string;
}

export interface TemplatesSection {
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

/** What the gallery and the manager read of the host's setup payload. */
export interface SetupConfig {
  darkmode?: boolean;
  debug?: boolean;
  deviceType?: string;
  isDualScreenDevice?: boolean;
  lockDefaultApp?: boolean;
  env?: { client?: string; margin?: PositionInfo };
  user?: TemplateUser;
  note?: TemplateNote;
  rte?: { locale?: string };
  templates?: TemplatesSection;
  /** The versions of the host's native dialogs. */
  platform?: Record<string, unknown>;
  abtests?: { preview?: { abTestID?: string | number; groupName?: string } };
}
