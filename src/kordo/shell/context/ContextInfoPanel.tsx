import { Icon } from '../../../common/ui/icons/Icon';
import { HostNotifier } from '../../base/host/hostNotifier';
import { foldContextInfo } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { contextIcons } from './contextIcons';
import './contextPanels.css';
import { productSite } from './productSite';

const isComplete = (sections: readonly { type: string }[]) =>
  sections.length === 3 && sections.every(({ type }) => ['note', 'article', 'person'].includes(type));

/** Explains what the recommendations are. */
export function ContextInfoPanel() {
  const data = useStoreValue(state => state.contextRecommend.contextInfoData);
  if (!data) return null;
  const sections = data.infoSections ?? [];
  const open = () => {
    HostNotifier.send('openLink', { href: productSite, module: 'context-info', kind: 'info', sharing: true });
    if (data.hideOnButtonClick) dispatchToStore(foldContextInfo(false));
  };
  return (
    <section className="vq-context-info" hidden={data.expanded === false}>
      <Icon icon={contextIcons.logo} size={40} className="vq-context-info-logo" />
      <h2>{data.headline}</h2>
      <div id="vq-context-info-body">
        {isComplete(sections) &&
          sections.map(({ type, title, text }) => (
            <div key={type + title} className="vq-context-info-section">
              <Icon icon={contextIcons[type]} size={32} className={`vq-context-info-section-image ${type}`} />
              <strong>{title}</strong>
              <p>{text}</p>
            </div>
          ))}
      </div>
      <button type="button" onClick={open}>
        {data.buttonLabel}
      </button>
    </section>
  );
}
