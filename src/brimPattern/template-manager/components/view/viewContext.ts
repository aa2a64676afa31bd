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
  /** What the list is searched for at first. */
  filterText: string;
  /** The page has an element for the view. */
  id?: string;
}

export const ViewContext = createContext<ViewProps | null>(null);
export const useView = (): ViewProps => useContext(ViewContext)!;
