import type { DragProvider } from '../../base/drag/DragProvider';
import { type DragType, dragtypes } from '../../base/drag/DragState';
import { getTypes } from '../../base/structure/structureRules';

type Providers = Partial<Record<DragType, DragProvider>>;

/** The selection: it may go wherever all that it holds may stand. */
const selectionDrag: DragProvider = {
  getDragContentTypes: ({ dragStartedInNote, selection }) =>
    dragStartedInNote && selection ? ['TEXT', ...getTypes(selection.range.cloneContents())] : [],
};

const providers: Providers = { [dragtypes.NATIVE]: selectionDrag };

/** Each feature says how its own content is dragged. */
export function registerDragProviders(given: Providers): void {
  Object.assign(providers, given);
}

export const providerFor = (type: DragType | ''): DragProvider | undefined =>
  type ? providers[type] : undefined;

export const allProviders = (): DragProvider[] => Object.values(providers);
