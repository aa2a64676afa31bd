import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { readAnswer } from '../programs/pageMessages';
import type { HostContext, HostProgram, HostSettings, Note } from '../programs/program';
import { logBridge } from './bridgeLog';
import { FindBar } from './FindBar';
import { useDialog } from './HostDialog';
import { NoteSaver, retryDelay, type SaveEvents } from './NoteSaver';
import { notesClient } from './notesClient';

/** What the app can ask of the open page. */
export interface OpenPage {
  /** Answers whether all that was written in it is on the disk. */
  save(): Promise<boolean>;
  /** Saves for the last time; the page then holds no note. */
  close(): Promise<unknown>;
  /** Gives its note another title. */
  rename(title: string): void;
  /** Whether another window has changed its note, which it doesn't share. */
  isOutdated(): Promise<boolean>;
  /** Answers whether the page has taken the colours as it is. */
  setDarkmode(isDark: boolean): boolean;
}

interface ProgramFrameProps {
  program: HostProgram;
  settings: HostSettings;
  device: string;
  note?: Note;
  events: SaveEvents;
  openNote: (guid: string) => Promise<unknown>;
  onOpen: (page: OpenPage) => void;
}

/** What the app asks of every page that shows a note. */
interface NoteOperations {
  queryCommandValue(name: 'content'): unknown;
  cleanup(): unknown;
}

/** Stands for the `VQ` of whichever page is there at the time of a call. */
const commandObject = (page: () => Window | undefined, onSetup: () => void) =>
  new Proxy({} as NoteOperations, {
    get:
      (_, operation: string) =>
      (...args: unknown[]) => {
        const [first, ...rest] = args;
        const named = typeof first === 'string';
        logBridge('→', named ? `${operation} ${first}` : operation, named ? rest : args);
        const { VQ } = (page() ?? {}) as {
          VQ?: Record<string, ((...args: unknown[]) => unknown) | undefined>;
        };
        if (operation === 'setup') onSetup();
        return VQ?.[operation]?.(...args);
      },
  });

/** One program in its page, with the host objects in place before the page's scripts run. */
export function ProgramFrame(props: ProgramFrameProps) {
  const { device } = props;
  // Other settings come with another page, even if another window's sharing calls for the other editor.
  const [{ program, settings }] = useState(props);
  const frame = useRef<HTMLIFrameElement>(null);
  // From its setup to its cleanup. A page that is still loading may not be asked anything.
  const isOpen = useRef(false);
  const underWay = useRef(new Set<Promise<unknown>>());
  const latest = useRef(props);
  latest.current = props;
  const [saver] = useState(() => {
    const { events, note } = props;
    const titled = (title: string) => isOpen.current && program.showTitle?.(host, title);
    return program.showsNote && note ? new NoteSaver(note, { ...events, titled }) : undefined;
  });
  // An editor takes no commands before it has its note.
  const [isWaiting, setWaiting] = useState(Boolean(program.opens));
  /** How often a search has been asked for since none was open. */
  const [searches, setSearches] = useState(0);
  /** The browser forgets where one was writing in a page as soon as the search or a dialog has the focus. */
  const writer = useRef<HTMLElement>(undefined);
  const writeOn = useCallback(() => {
    if (writer.current?.isConnected) writer.current.focus({ preventScroll: true });
    else frame.current?.contentWindow?.focus();
  }, []);
  const [dialog, ask] = useDialog();
  const [toolbarState, setToolbarState] = useState<unknown>();

  const host = useMemo<HostContext<NoteOperations>>(() => {
    const context: HostContext<NoteOperations> = {
      get settings() {
        return { ...settings, darkmode: latest.current.settings.darkmode };
      },
      get note() {
        return saver?.note ?? latest.current.note;
      },
      get page() {
        return frame.current?.contentWindow as HostContext['page'];
      },
      VQ: commandObject(
        () => context.page,
        () => {
          isOpen.current = true;
        },
      ),
      notes: notesClient.list,
      saveNote: async change => saver?.save(change) ?? true,
      isLatest: async () => saver?.isLatest() ?? true,
      setConnected(isConnected) {
        if (isOpen.current) saver?.setConnected(isConnected);
      },
      saveContent() {
        // Asked, so that the page counts its changes from here.
        program.hasChanges?.(context);
        const { success, value } = readAnswer<{ success: boolean; value: string }>(
          context.VQ.queryCommandValue('content'),
        );
        // Until the page says so, what it holds isn't this note.
        if (!success || !value) return context.saveNote({});
        const { titleIn, newNote } = program;
        const { title, vqml = '' } = context.note ?? {};
        // One that was named on the shelf keeps that name.
        const isNamedByText = titleIn && [newNote?.title, titleIn(vqml)].includes(title);
        return context.saveNote({ vqml: value, ...(isNamedByText && { title: titleIn(value) }) });
      },
      async createNote(note) {
        const created = await notesClient.create(note);
        latest.current.events.saved(created, created.guid);
        return created;
      },
      openNote: guid => latest.current.openNote(guid),
      stayFor(work) {
        underWay.current.add(work);
        void work.finally(() => underWay.current.delete(work));
      },
      addResource: notesClient.addResource,
      ask: (kind, request) => ask(kind, request).finally(writeOn),
      setToolbarState,
    };
    return context;
  }, [settings, program, saver, ask, writeOn]);

  // The page takes these over from its parent while its head is read.
  const hostObjects = useMemo(
    () =>
      Object.fromEntries(
        Object.entries(program.hostObjects).map(([object, methods]) => [
          object,
          Object.fromEntries(
            methods.map(method => [
              method,
              (...args: string[]) => {
                const [first, ...rest] = args;
                const named = typeof first === 'string' && rest.length > 0;
                logBridge('←', named ? first : method, named ? rest : args);
                if (first === 'setupDone') setWaiting(false);
                return program.onCall(object, method, args, host);
              },
            ]),
          ),
        ]),
      ),
    [program, host],
  );
  (window as unknown as { hostObjects: object }).hostObjects = hostObjects;

  useEffect(() => {
    if (!saver) return;
    // A page tells of a change a moment after it. A note that was only looked at is never written.
    const save = () => (isOpen.current && program.hasChanges?.(host) ? host.saveContent() : saver.save());
    const flush = (event: Event) => {
      // A title that is being typed is told when it loses the focus.
      if (isOpen.current) (host.page?.document.activeElement as HTMLElement | null)?.blur();
      void save();
      if (!saver.flush() || underWay.current.size) event.preventDefault();
    };
    const close = () => {
      const saved = save();
      if (isOpen.current) host.VQ.cleanup();
      isOpen.current = false;
      return saved;
    };
    latest.current.onOpen({
      async save() {
        const { events } = latest.current;
        while (underWay.current.size) {
          events.notSaved('A file is still on its way into this note. It stays open until it is there.');
          await Promise.allSettled(underWay.current);
          events.recovered();
        }
        return save();
      },
      close,
      rename(title) {
        if (isOpen.current) program.showTitle?.(host, title);
        void saver.save({ title });
      },
      isOutdated: async () => !(await saver.isLatest().catch(() => true)) && !saver.note.shared,
      setDarkmode(isDark) {
        if (!isOpen.current || !program.setDarkmode) return false;
        program.setDarkmode(host, isDark);
        return true;
      },
    });
    // A phone sends only the second. They stay while a closed page's last write is under way.
    const stop = new AbortController();
    for (const type of ['beforeunload', 'pagehide'])
      window.addEventListener(type, flush, { signal: stop.signal });
    const end = async () => {
      if (await saver.save()) stop.abort();
      else setTimeout(end, retryDelay);
    };
    return () => {
      isOpen.current = false;
      void end();
    };
  }, [program, host, saver]);

  const findOnShortcut = (event: KeyboardEvent) => {
    if (!program.find || !(event.ctrlKey || event.metaKey) || event.key !== 'f') return;
    event.preventDefault();
    setSearches(count => count + 1);
  };
  const endSearch = () => {
    setSearches(0);
    writeOn();
  };

  /** The server may be gone for a moment, or the page is being built. */
  const isThere = () =>
    Boolean(frame.current?.contentDocument) &&
    Object.keys(program.hostObjects).every(name => name in host.page);
  const loadAgain = () => {
    if (frame.current && !isThere()) frame.current.src = `/pages/${program.page?.(settings)}`;
  };

  const { Toolbar, View, find } = program;
  const actions = [
    ...(find ? [{ name: 'Find', run: () => setSearches(count => count + 1) }] : []),
    ...(program.actions ?? []),
  ];
  return (
    <div className={`stage ${device}`}>
      {actions.length > 0 && (
        <div className="actions">
          {actions.map(({ name, run }) => (
            <button key={name} type="button" disabled={isWaiting} onClick={() => run(host)}>
              {name}
            </button>
          ))}
        </div>
      )}
      <div className="device">
        {searches > 0 && find && (
          <FindBar asked={searches} find={(text, index) => find(host, text, index)} onClose={endSearch} />
        )}
        {View ? (
          <View host={host} />
        ) : (
          <iframe
            ref={frame}
            title={program.name}
            src={`/pages/${program.page?.(settings)}`}
            onLoad={() => {
              if (isThere()) {
                host.page.addEventListener('keydown', findOnShortcut, true);
                host.page.addEventListener('focusout', ({ target }) => {
                  writer.current = target as HTMLElement;
                });
              } else setTimeout(loadAgain, retryDelay);
            }}
          />
        )}
        {Toolbar && <Toolbar state={toolbarState} host={host} />}
      </div>
      {dialog}
    </div>
  );
}
