import { useEffect, useEffectEvent, useRef } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { receiveMessages } from '../../../common/trust/windowMessages';
import { useGallery } from '../../shell/galleryContext';
import { localPageOrigins } from '../../shell/localPageOrigins';
import type { TemplateNoteRef } from '../../store/catalogue/catalogueTypes';
import { parseVqex } from '../../store/vqex/parseVqex';
import { editorBaseUrl } from './editorBaseUrl';
import classes from './preview.module.css';

interface EditorPreviewProps {
  note?: TemplateNoteRef;
  onSetupDone: () => void;
}

const log = getLogger('template.editorPreview');

/** Shows a note as it will look: in the editor's own page, which can't be written in here. */
export function EditorPreview({ note, onSetupDone }: EditorPreviewProps) {
  const { config, store } = useGallery();
  const frame = useRef<HTMLIFrameElement>(null);
  const isReady = useRef(false);
  const client = config?.env?.client;
  const address = new URL(`${editorBaseUrl(client)}/kordo-${client}.html`, location.href);
  const isFile = address.protocol === 'file:';

  const post = (name: string, opt: object) =>
    // A file has no origin that could be named.
    frame.current?.contentWindow?.postMessage(
      { name, opt: JSON.stringify(opt) },
      isFile ? '*' : address.origin,
    );

  const showNote = useEffectEvent(() => {
    if (!isReady.current || !note?.content) return;
    const { note: defaults } = config ?? {};
    try {
      const { metaData, vqml, resources } = parseVqex(note.content, store?.syncEngine.sig);
      const { title = note.title, contentClass } = metaData;
      post('setup', {
        config: { ...defaults, guid: note.noteid, title, contentClass, vqml, resources, editable: false },
      });
    } catch (error) {
      log.warn('note not shown', errorText(error));
      post('execCommand', { command: 'content', value: { content: '' } });
    }
  });
  const start = useEffectEvent(() => {
    if (isReady.current) return;
    isReady.current = true;
    const { note: _note, ...page } = config ?? {};
    post('initializeKordo', {
      config: {
        ...page,
        rte: { ...page.rte, active: false },
        templates: { ...page.templates, embedded: true, enabled: false },
      },
    });
    showNote();
  });
  const isFromEditor = useEffectEvent(
    ({ origin, source }: MessageEvent) =>
      source === frame.current?.contentWindow &&
      (localPageOrigins.includes(origin) || origin === address.origin),
  );
  const onMessage = useEffectEvent(({ name }: Record<string, unknown>) => {
    if (name === 'ready') start();
    if (name !== 'setupDone') return;
    post('execCommand', { command: 'active', value: false });
    post('execCommand', { command: 'setscrolltop', value: 0 });
    onSetupDone();
  });

  useEffect(() => receiveMessages(isFromEditor, onMessage), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another note, or its text, is what counts.
  useEffect(() => showNote(), [note?.noteid, note?.version, note?.content]);
  const darkmode = config?.darkmode === true;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the theme changes what is sent.
  useEffect(() => {
    if (isReady.current) post('execCommand', { command: 'darkmode', value: darkmode });
  }, [darkmode]);

  if (!client) return null;
  return (
    <iframe ref={frame} className={classes.frame} title="wj" src={address.href} onLoad={() => start()} />
  );
}
