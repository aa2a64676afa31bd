import { HostNotifier } from '../../base/host/hostNotifier';
import { foldContextInfo } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import './contextPanels.css';
import { productSite } from './productSite';

interface InfoSection {
  type: string;
  title: string;
  text: string;
}

const isComplete = (sections: InfoSection[]) =>
  sections.length === 3 && sections.every(({ type }) => ['note', 'article', 'person'].includes(type));

/** Explains what the recommendations are. */
export function ContextInfoPanel() {
  const data = useStoreValue(state => state.contextRecommend.contextInfoData);
  if (!data) return null;
  const sections: InfoSection[] = data.infoSections ?? [];
  const open = () => {
    HostNotifier.send('openLink', { href: productSite, module: 'context-info', kind: 'info', sharing: true });
    if (data.hideOnButtonClick) dispatchToStore(foldContextInfo(false));
  };
  return (
    <section className="vq-context-info" hidden={data.expanded === false}>
      <div className="vq-context-info-logo" />
      <h2>{data.headline}</h2>
      <div id="vq-context-info-body">
        {isComplete(sections) &&
          sections.map(({ type, title, text }) => (
            <div key={type + title} className="vq-context-info-section">
              <span className={`vq-context-info-section-image ${type}`} />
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
