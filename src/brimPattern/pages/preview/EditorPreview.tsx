import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import { deployment } from '../../../common/deployment';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { receiveMessages } from '../../../common/trust/windowMessages';
import { useGallery } from '../../gallery/galleryContext';
import { isLocalOrigin } from '../../gallery/localPages';
import type { TemplateNoteRef } from '../../store/catalogue/catalogueTypes';
import { parseVqex } from '../../store/vqex/parseVqex';
import { classNames } from '../controls/classNames';
import classes from './preview.module.css';

/** Where the editor's pages lie. An Android app serves them under the service's own address. */
const editorBaseUrl = (client?: string): string =>
  localStore.getItem('DEBUG_WJ_PATH') ||
  (client === 'android' ? `https://${deployment.serviceHost}/access_wj_local` : '..');

export interface EditorHandle {
  /** The values of `opt` are the arguments of the framed editor's operation. */
  postMessageAction(name: string, opt: object): void;
  cleanup(): void;
}

interface EditorPreviewProps {
  note?: TemplateNoteRef;
  onSetupDone: (isDone: true) => void;
  /** The note is on its way to the editor. */
  editorReady?: () => void;
  className?: string;
  ref?: Ref<EditorHandle>;
}

const log = getLogger('template.editorPreview');
/** A frame that answers the app, and that we can't reach to stop it, is taken to be done after this time. */
const longestSetup = 3000;

/** Takes the note, title and all, out of the framed editor. */
export function emptyEditor({ postMessageAction }: Pick<EditorHandle, 'postMessageAction'>): void {
  postMessageAction('execCommand', { command: 'title', value: { title: '' } });
  postMessageAction('execCommand', { command: 'content', value: { content: '' } });
}

/** Shows a note as it will look: in the editor's own page, which can't be written in here. */
export function EditorPreview({ note, onSetupDone, editorReady, className, ref }: EditorPreviewProps) {
  const { config, store } = useGallery();
  const frame = useRef<HTMLIFrameElement>(null);
  const isReady = useRef(false);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const client = config?.env?.client;
  const darkmode = config?.darkmode === true;
  const address = new URL(`${editorBaseUrl(client)}/kordo-${client}.html`, location.href);

  const postMessageAction = (name: string, opt: object) => {
    // A file has no origin that could be named.
    const origin = /^https?:$/.test(address.protocol) ? address.origin : '*';
    if (isReady.current)
      frame.current?.contentWindow?.postMessage({ name, opt: JSON.stringify(opt) }, origin);
  };
  const command = (name: string, value: unknown) =>
    postMessageAction('execCommand', { command: name, value });
  useImperativeHandle(ref, () => ({ postMessageAction, cleanup: () => postMessageAction('cleanup', {}) }));

  /** A host may put its object into every frame. The editor would tell it what only this page is to hear. */
  const detachFromHost = () => {
    try {
      const page = frame.current?.contentWindow as { Corvanta?: object } | null | undefined;
      if (page?.Corvanta) page.Corvanta = {};
    } catch (error) {
      log.debug('frame out of reach', errorText(error));
    }
  };
  const finish = useEffectEvent(() => {
    clearTimeout(waiting.current);
    if (!note) return;
    command('active', false);
    command('setscrolltop', 0);
    onSetupDone(true);
  });
  const showNote = useEffectEvent(() => {
    clearTimeout(waiting.current);
    if (!isReady.current || !note) return;
    try {
      const { metaData, vqml, resources } = parseVqex(note.content ?? '', store?.syncEngine.sig);
      const { title = note.title, contentClass } = metaData;
      postMessageAction('setup', {
        config: { ...config?.note, guid: note.noteid, title, contentClass, vqml, resources, editable: false },
      });
      editorReady?.();
      waiting.current = setTimeout(() => finish(), longestSetup);
    } catch (error) {
      log.debug('note not shown', errorText(error));
      emptyEditor({ postMessageAction });
    }
  });
  const start = useEffectEvent(() => {
    if (isReady.current) return;
    isReady.current = true;
    detachFromHost();
    const { note: _note, ...page } = config ?? {};
    postMessageAction('initializeKordo', {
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
      source === frame.current?.contentWindow && (isLocalOrigin(origin) || origin === address.origin),
  );

  useEffect(() => {
    const stop = receiveMessages(isFromEditor, ({ name }) => {
      if (name === 'ready') start();
      if (name === 'setupDone') finish();
    });
    return () => {
      stop();
      clearTimeout(waiting.current);
    };
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address is another editor.
  useEffect(() => {
    isReady.current = false;
    // Its "ready" may have gone to the host.
    const onLoad = () => start();
    const element = frame.current;
    element?.addEventListener('load', onLoad);
    return () => element?.removeEventListener('load', onLoad);
  }, [address.href]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each note is shown once.
  useEffect(() => showNote(), [note]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the theme changes what is sent.
  useEffect(() => command('darkmode', darkmode), [darkmode]);

  if (!client) return null;
  return (
    <div className={classNames(classes.editor, className)}>
      <iframe ref={frame} title="wj" src={address.href} />
    </div>
  );
}
