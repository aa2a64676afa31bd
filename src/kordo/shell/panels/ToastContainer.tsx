/*
 * Draws the store's toasts as a list at the top edge of the part of the page that is shown, and
 * removes a toast from the store when the list asks for its cleanup.
 */
import { type ToastEntry, ToastList } from '../../../common/ui/toast/ToastList';
import styleModules from '../../../common/ui/toast/toast.module.css';
import { kordoL10n } from '../../base/l10n/localizer';
import { cleanupToast } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { useShownEdges } from '../../base/widgets/sheet/useShownPart';

export { styleModules };

/**
 * The cast is unchecked: what is put into the store has to fit `ToastEntry`.
 */
const currentToasts = (state: StoreState) => state.toast.toasts as Record<string, ToastEntry>;
const cleanup = (id: string) => {
  dispatchToStore(cleanupToast(id));
};

/** The page's short messages, where the host shows none itself. */
export default function ToastContainer() {
  // Undefined while no edges are known; React then sets no `top`, and the style sheet decides.
  const top = useShownEdges()?.top;
  const toasts = useStoreValue(currentToasts);
  return (
    <ToastList
      toasts={toasts}
      cleanup={cleanup}
      edge="top"
      closeLabel={kordoL10n.t('ai close')}
      style={{ top }}
    />
  );
}
