import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { localStore } from '../../src/common/storage/localStore';
import type { HostProgram, HostSettings, Note } from '../programs/program';
import { programs } from '../programs/programs';
import { BridgePanel } from './BridgePanel';
import { NoteSaver, notSaved, type SaveEvents } from './NoteSaver';
import { notesClient } from './notesClient';
import { type OpenPage, ProgramFrame } from './ProgramFrame';
import { Shelf } from './Shelf';

type Device = 'phone' | 'tablet' | 'desktop';
interface Settings extends HostSettings {
  device: Device;
  program: string;
  panel: boolean;
}

const start: Settings = {
  client: 'web',
  locale: 'en',
  darkmode: matchMedia('(prefers-color-scheme: dark)').matches,
  device: 'desktop',
  program: 'kordo',
  panel: true,
};

const unreachable = 'The notes can’t be reached. Is the server running?';

const storedSettings = (): Settings => ({ ...start, ...(localStore.getJson('host settings') as object) });

/** The chosen program if it can show the note, else the first that can. */
function programFor(id: string, note: Note | undefined): HostProgram {
  const chosen = programs.find(program => program.id === id) ?? programs[0];
  if (!chosen.opens || !note) return chosen;
  return [chosen, ...programs].find(({ opens }) => opens?.(note)) ?? chosen;
}

function Choice<T extends string>(props: {
  name: string;
  value: T;
  options: readonly (readonly [T, string])[];
  onChange: (value: T) => void;
}) {
  return (
    <label>
      {props.name}
      <select value={props.value} onChange={event => props.onChange(event.target.value as T)}>
        {props.options.map(([value, label]) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
    </label>
  );
}

export function App() {
  const [settings, setSettings] = useState(storedSettings);
  const [notes, setNotes] = useState<Note[]>([]);
  const [open, setOpen] = useState<string>();
  const [visit, setVisit] = useState(0);
  const [trouble, setTrouble] = useState<string>();
  const page = useRef<OpenPage>(undefined);
  const events = useMemo<SaveEvents>(
    () => ({
      saved(saved, former) {
        setNotes(before =>
          before.some(({ guid }) => guid === saved.guid)
            ? before.map(other => (other.guid === saved.guid ? saved : other))
            : [saved, ...before],
        );
        setOpen(guid => (guid === former ? saved.guid : guid));
      },
      trouble: setTrouble,
      // That a copy was made stays in view while its writer types on.
      recovered: () =>
        setTrouble(before => (before === notSaved || before === unreachable ? undefined : before)),
    }),
    [],
  );

  const refresh = useCallback(async () => {
    const found = await notesClient.list();
    setNotes(found);
    return found;
  }, []);
  useEffect(() => {
    NoteSaver.recover(events)
      .then(refresh)
      .then(found => setOpen((found.find(({ guid }) => `#${guid}` === location.hash) ?? found[0])?.guid))
      .catch(() => setTrouble(unreachable));
  }, [refresh, events]);
  useEffect(() => {
    if (open) history.replaceState(null, '', `#${open}`);
  }, [open]);
  useEffect(() => {
    localStore.setItem('host settings', JSON.stringify(settings));
    document.documentElement.dataset.theme = settings.darkmode ? 'dark' : 'light';
  }, [settings]);

  /**
   * A page saves before anything else, or itself anew, takes its place; while it can't, it stays. `prepare`
   * may make or change a note, and answer which one is to be shown.
   */
  const change = async (next: Partial<Settings>, prepare?: () => Promise<string | undefined>) => {
    setTrouble(before => (before === notSaved ? before : undefined));
    if (page.current && !(await page.current.save())) return;
    try {
      await refresh();
      await page.current?.close();
      const guid = await prepare?.();
      const found = await refresh();
      page.current = undefined;
      setSettings(before => ({ ...before, ...next }));
      setOpen(before => (found.find(other => other.guid === (guid ?? before)) ?? found[0])?.guid);
      setVisit(count => count + 1);
    } catch {
      setTrouble(unreachable);
    }
  };
  const show = (prepare: () => Promise<string>) =>
    change(program.showsNote ? {} : { program: 'kordo' }, prepare);
  const openNote = (guid: string) => show(async () => guid);
  const create = async (id?: string) =>
    (await notesClient.create(programs.find(candidate => candidate.id === id)?.newNote ?? {})).guid;

  const { client, locale, darkmode, device, panel } = settings;
  const note = notes.find(({ guid }) => guid === open);
  const program = programFor(settings.program, note);
  /** With a program comes a note that it can show. */
  const choose = (id: string) =>
    change({ program: id }, async () => {
      const { opens } = programs.find(candidate => candidate.id === id)!;
      if (!opens || (note && opens(note))) return undefined;
      return notes.find(opens)?.guid ?? create(id);
    });
  return (
    <>
      <header>
        <h1>Corvanta</h1>
        <Choice
          name="Program"
          value={program.id}
          options={programs.map(({ id, name }) => [id, name] as const)}
          onChange={choose}
        />
        <Choice
          name="Size"
          value={device}
          options={[
            ['phone', 'Phone'],
            ['tablet', 'Tablet'],
            ['desktop', 'Desktop'],
          ]}
          onChange={value => setSettings({ ...settings, device: value })}
        />
        <Choice
          name="Client"
          value={client}
          options={(['android', 'ios', 'mac', 'win', 'web'] as const).map(id => [id, id] as const)}
          onChange={value => change({ client: value })}
        />
        <Choice
          name="Language"
          value={locale}
          options={[
            ['en', 'English'],
            ['zh_CN', '简体中文'],
            ['zh_TW', '繁體中文'],
          ]}
          onChange={value => change({ locale: value })}
        />
        <label>
          <input
            type="checkbox"
            checked={darkmode}
            onChange={event => change({ darkmode: event.target.checked })}
          />
          Dark
        </label>
        <label>
          <input
            type="checkbox"
            checked={panel}
            onChange={event => setSettings({ ...settings, panel: event.target.checked })}
          />
          Bridge
        </label>
      </header>
      {trouble && (
        <p className="trouble" role="alert">
          {trouble}
        </p>
      )}
      <main>
        <Shelf
          notes={notes}
          open={open}
          onOpen={openNote}
          onCreate={id => show(() => create(id))}
          onRename={({ guid, title }) => {
            const renamed = prompt('Title', title);
            if (renamed !== null)
              change({}, async () => void (await notesClient.update(guid, { title: renamed })));
          }}
          onDelete={({ guid, title }) => {
            if (!confirm(`Delete “${title || 'Untitled'}”?`)) return;
            change({}, async () => void (await notesClient.remove(guid)));
          }}
        />
        {(note || !program.showsNote) && (
          <ProgramFrame
            key={visit}
            program={program}
            settings={settings}
            device={device}
            note={note}
            events={events}
            openNote={openNote}
            onOpen={opened => {
              page.current = opened;
            }}
          />
        )}
        {panel && <BridgePanel />}
      </main>
    </>
  );
}
