import { createContext, useContext } from 'react';
import type { Mediator } from '../../../../common/host/mediator/Mediator';
import type { MarginInfo } from '../../app/marginInfo';
import type { TemplateManagerStore } from '../../store/TemplateManagerStore';

export interface ViewProps {
  templateStore: TemplateManagerStore;
  mediator: Mediator;
  marginInfo: MarginInfo;
  client?: string;
  serviceHost?: string;
  businessID?: number;
  isBusinessAdmin?: number;
  /** False lets anybody rename and delete what isn't public. */
  sanityChecksEnabled: boolean;
  /** The page has an element for the view. */
  id?: string;
}

interface View extends ViewProps {
  isMobileLayout: boolean;
  /** The user's service is that of the Morvelin edition. */
  isQzService: boolean;
}

export const ViewContext = createContext<View | null>(null);
export const useView = (): View => useContext(ViewContext)!;
