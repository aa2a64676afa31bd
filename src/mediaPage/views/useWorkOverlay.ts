import { useEffect, useLayoutEffect, useState } from 'react';
import { notifyHost } from '../base/hostChannels';
import { ConvertStatus, type MediaData } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import type { MediaPageBridge } from '../bridge/MediaPageBridge';
import type { OverlayProps } from '../overlays/overlayProps';
import { translate } from '../texts/translate';

/** What an overlay says of the work that the result waits for: the transcription, then what is made of it. */
export function useWorkOverlay(
  mediaData: MediaData | undefined,
  group: 'audioNote' | 'meetingNote',
  bridge: MediaPageBridge,
) {
  const { showTrigger } = useMediaState();
  const { convertStatus, convertCode, polishStatus, polishCode } = mediaData?.status ?? {};
  const isConverted = !convertStatus || convertStatus === ConvertStatus.FINISHED;
  const type: OverlayProps['type'] = isConverted ? 'polish' : 'convert';
  const status = isConverted ? polishStatus : convertStatus;
  const [isEditing, setEditing] = useState(false);
  const recording = mediaData?.id;
  // Another recording has its own result.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the recording is what matters.
  useEffect(() => setEditing(false), [recording]);
  // Only now does the question no longer hold the keys.
  useLayoutEffect(() => {
    if (isEditing) bridge.focusNote();
  }, [isEditing, bridge]);

  const kind = isConverted ? 'Polish' : 'Convert';
  const overlay: OverlayProps = {
    status: isEditing ? undefined : status,
    statusCode: isConverted ? polishCode : convertCode,
    showTrigger,
    type,
    contentClass: mediaData?.contentClass,
    onRetry: () => notifyHost('startMediaConvert', { type }),
    onStartEditing: () => setEditing(true),
    dialogTitle: translate(`${group}.dialogTitleAbandon${kind}`),
    dialogDescription: translate(`${group}.dialogDescriptionAbandon${kind}`),
    dialogConfirmText: translate('components.confirmDialog.abandon'),
  };
  return overlay;
}
