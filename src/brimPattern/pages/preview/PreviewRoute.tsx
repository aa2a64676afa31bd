import { useMemo } from 'react';
import { uniqueKey } from '../../../common/store/uniqueKey';
import { useGallery } from '../../gallery/galleryContext';
import { closePreview } from '../controls/openPage';
import { TemplatePreviewPage } from './TemplatePreviewPage';

/** The preview in a web view of its own, which the host may keep for the next template. */
export function PreviewRoute() {
  const { pageInfo } = useGallery();
  const previewId = useMemo(() => (pageInfo.templateId ? uniqueKey() : undefined), [pageInfo]);
  return (
    <TemplatePreviewPage
      title={pageInfo.title}
      templateId={Number(pageInfo.templateId) || undefined}
      templateType={pageInfo.templateType}
      previewId={previewId}
      onClose={closePreview}
    />
  );
}
