/*
 * Shows a panel that explains the recommendations, from the contextInfoData that the host's
 * command puts in the store. Without data it draws nothing. The button asks the host to open the
 * product site and, if the data says so, also folds the panel through the store.
 */
import { deployment } from '../../../common/deployment';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { HostNotifier } from '../../base/host/hostNotifier';
import { foldContextInfo } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import './contextPanels.css';

/**
 * The keys note, article and person are the section types that isComplete lets through. A new type
 * has to be added in both places, or its icon lookup gives undefined.
 */
const contextIcons = {
  logo: defineIcon(
    'context-logo',
    '<circle cx="12" cy="12" r="3"/><circle cx="5" cy="6" r="2"/><circle cx="19" cy="7" r="2"/><circle cx="13" cy="20" r="2"/><path d="M6.500 7.500l3.200 2.500M17.300 8.200l-2.800 2M12.400 15l.4 3"/>',
  ),
  note: defineIcon('context-note', '<path d="M6 4h9l3 3v13H6zM9 11h6M9 15h6"/>'),
  article: defineIcon(
    'context-article',
    '<rect x="4" y="5" width="16" height="14" rx="2"/><path d="M7.500 9h4v3.500h-4zM14.500 9h2M14.500 12.500h2M7.500 15.500h9"/>',
  ),
  person: defineIcon(
    'context-person',
    '<circle cx="12" cy="8.500" r="3.500"/><path d="M5 20a7 6 0 0114 0"/>',
  ),
};

/** Where the explanation of the related content leads. */
const productSite = `${deployment.webSite}/context`;

/**
 * All or nothing: two sections, or three with one of an unknown type, leave the body empty while
 * headline and button stay. Order and repeats aren't checked, so three notes would pass.
 */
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
  // Only an explicit false hides the section; data that leaves expanded out is shown.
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
