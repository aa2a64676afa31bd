import { useEffect, useMemo, useRef, useState } from 'react';
import type { HostContext, HostProgram, HostSettings, Note } from '../programs/program';
import { logBridge } from './bridgeLog';
import { type DialogRequest, HostDialog } from './HostDialog';
import { notesClient } from './notesClient';

interface ProgramFrameProps {
  program: HostProgram;
  settings: HostSettings;
  device: string;
  note?: Note;
  onSaved: (note: Note) => void;
  openNote: (guid: string) => void;
  /** Is handed what has to happen before the page goes. */
  onOpen: (leave: () => Promise<void>, share?: () => void) => void;
}

/** One program in its page, with the host objects in place before the page's scripts run. */
export function ProgramFrame(props: ProgramFrameProps) {
  const { program, settings, device } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const latest = useRef(props);
  latest.current = props;
  const saved = useRef(props.note);
  const [dialog, setDialog] = useState<DialogRequest>();
  const [toolbarState, setToolbarState] = useState<unknown>();

  const host = useMemo<HostContext>(() => {
    const context: HostContext = {
      settings,
      get note() {
        return saved.current;
      },
      get page() {
        return frame.current?.contentWindow as HostContext['page'];
      },
      call(operation, ...args) {
        const [first, ...rest] = args;
        const named = typeof first === 'string';
        logBridge('→', named ? `${operation} ${first}` : operation, named ? rest : args);
        return context.page?.VQ?.[operation]?.(...args);
      },
      notes: notesClient.list,
      async saveNote(change) {
        const guid = saved.current?.guid;
        if (!guid) return;
        saved.current = { ...(saved.current as Note), ...change };
        latest.current.onSaved(await notesClient.update(guid, change));
      },
      async createNote(note) {
        const created = await notesClient.create(note);
        latest.current.onSaved(created);
        return created;
      },
      openNote: guid => latest.current.openNote(guid),
      addResource: notesClient.addResource,
      ask: (kind, request) =>
        new Promise(resolve =>
          setDialog({
            kind,
            request,
            answer(answer) {
              setDialog(undefined);
              resolve(answer);
            },
          }),
        ),
      setToolbarState,
    };
    return context;
  }, [settings]);

  // The page takes these over from its parent while its head is read.
  const hostObjects = useMemo(
    () =>
      Object.fromEntries(
        Object.entries(program.hostObjects).map(([object, methods]) => [
          object,
          Object.fromEntries(
            methods.map(method => [
              method,
              (...args: unknown[]) => {
                const [first, ...rest] = args;
                const named = typeof first === 'string' && rest.length > 0;
                logBridge('←', named ? (first as string) : method, named ? rest : args);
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
    const share = program.share && (() => program.share?.(host));
    latest.current.onOpen(async () => program.leave?.(host), share);
  }, [program, host]);

  const { Toolbar, View, actions = [] } = program;
  return (
    <div className={`stage ${device}`}>
      {actions.length > 0 && (
        <div className="actions">
          {actions.map(({ name, run }) => (
            <button key={name} type="button" onClick={() => run(host)}>
              {name}
            </button>
          ))}
        </div>
      )}
      <div className="device">
        {View ? (
          <View host={host} />
        ) : (
          <iframe ref={frame} title={program.name} src={`/pages/${program.page?.(settings)}`} />
        )}
        {Toolbar && <Toolbar state={toolbarState} host={host} />}
      </div>
      {dialog && <HostDialog {...dialog} />}
    </div>
  );
}
