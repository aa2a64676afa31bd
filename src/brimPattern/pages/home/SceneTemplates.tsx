import { useEffect, useState } from 'react';
import form from '../../../common/ui/controls/form.module.css';
import { useGallery } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { updateSearchText } from '../../shell/galleryState';
import { sendGalleryAnalytics } from '../../shell/hostBridge';
import { type Banner, SeriesKind, type SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { SubseriesSections } from '../cards/SubseriesSections';
import { TemplateGrid } from '../cards/TemplateGrid';
import controls from '../controls/controls.module.css';
import { openPreview, openSeries } from '../controls/openPage';
import classes from './home.module.css';
import { openingLink } from './openingLink';
import { useSeries } from './useSeries';
import { useWideLayout } from './useWideLayout';
import { WideSeries } from './WideSeries';

const followOpeningLink = openingLink(location.search);

const templatesOf = (series: SeriesRecord[]) => {
  const catalogue = series.filter(({ type }) => type !== SeriesKind.baidu);
  const all = catalogue.flatMap(({ subseriesInfo }) => subseriesInfo.flatMap(({ templates }) => templates));
  return [...new Map(all.map(template => [template.templateId, template])).values()];
};

/** The catalogue: banners, the other series as pictures, and the first series at length. */
export function SceneTemplates({ searchText }: { searchText: string }) {
  const { store } = useGallery();
  const series = useSeries();
  const isWide = useWideLayout();
  const [banners, setBanners] = useState<Banner[]>([]);
  const [isSynced, setSynced] = useState(false);
  useEffect(() => {
    const load = () => void store?.listAllBanners({ fast: true }).then(setBanners);
    const settle = () => setSynced(true);
    load();
    store?.on('change', load);
    store?.on('sync.stop', settle);
    return () => {
      store?.off('change', load);
      store?.off('sync.stop', settle);
    };
  }, [store]);

  useEffect(() => followOpeningLink(series), [series]);

  const [first, ...others] = series;
  const templates = templatesOf(series);
  if (!first)
    return (
      <div className={controls.message}>
        {isSynced ? (
          <>
            {t(navigator.onLine ? 'Template.failed' : 'NoSearchResult.offLine')}
            <button type="button" className={form.button} onClick={() => store?.activateSync(true)}>
              {t('Template.retry')}
            </button>
          </>
        ) : (
          <span className={controls.spinner} />
        )}
      </div>
    );
  if (searchText.trim()) {
    const wanted = searchText.trim().toLowerCase();
    const found = templates.filter(({ title }) => title.toLowerCase().includes(wanted));
    return found.length > 0 ? (
      <TemplateGrid templates={found} seriesType={SeriesKind.searchResult} orderBy="id" />
    ) : (
      <div className={controls.message}>
        {t('NoSearchResult.heading')}
        <button type="button" className={form.button} onClick={() => updateSearchText('')}>
          {t('NoSearchResult.button.clear')}
        </button>
      </div>
    );
  }
  const openBanner = ({ value }: Banner) => {
    const template = templates.find(({ templateId }) => String(templateId) === value);
    if (template) openPreview(template);
  };
  return (
    <>
      {banners.length > 0 && (
        <div className={classes.banners}>
          {banners.map(banner => (
            <button key={banner.bannerimage} type="button" onClick={() => openBanner(banner)}>
              <img src={`${banner.bannerimage}&sourceType=templateThumbnail`} alt="" />
            </button>
          ))}
        </div>
      )}
      {isWide && <WideSeries series={series} />}
      {!isWide && others.length > 0 && (
        <ul className={classes.series}>
          {others.map(entry => (
            <li key={entry.seriesId}>
              <button
                type="button"
                onClick={() => {
                  openSeries(entry);
                  sendGalleryAnalytics('click_button_primary_classification', String(entry.seriesId));
                  sendGalleryAnalytics('show_series');
                }}
              >
                <SeriesIcon series={entry} />
                {entry.name}
              </button>
            </li>
          ))}
        </ul>
      )}
      {!isWide && <SubseriesSections series={first} />}
    </>
  );
}

function SeriesIcon({ series: { iconUrl, name } }: { series: SeriesRecord }) {
  const [hasFailed, setFailed] = useState(false);
  if (!iconUrl || hasFailed) return <span className={classes.seriesIcon}>{name.slice(0, 1)}</span>;
  return <img className={classes.seriesIcon} src={iconUrl} alt="" onError={() => setFailed(true)} />;
}
