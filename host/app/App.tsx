import { useCallback, useEffect, useRef, useState } from 'react';
import type { HostProgram, HostSettings, Note } from '../programs/program';
import { programs } from '../programs/programs';
import { BridgePanel } from './BridgePanel';
import { notesClient } from './notesClient';
import { ProgramFrame } from './ProgramFrame';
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

function storedSettings(): Settings {
  try {
    return { ...start, ...JSON.parse(localStorage.getItem('host settings') ?? '{}') };
  } catch {
    return start;
  }
}

const ownerOf = (note: Note | undefined) => programs.find(({ opens }) => note && opens?.(note));

/** A note that only one program can show is shown by it, whatever was chosen for the others. */
function programFor(id: string, note: Note | undefined): HostProgram {
  const chosen = programs.find(program => program.id === id) ?? programs[0];
  if (!chosen.showsNote) return chosen;
  return ownerOf(note) ?? (chosen.opens ? programs[0] : chosen);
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
  const leave = useRef<() => Promise<void>>(async () => {});
  const share = useRef<() => void>(undefined);

  const refresh = useCallback(async () => {
    const found = await notesClient.list();
    setNotes(found);
    return found;
  }, []);
  useEffect(() => {
    refresh().then(found => setOpen(guid => guid ?? found[0]?.guid));
  }, [refresh]);
  useEffect(() => {
    localStorage.setItem('host settings', JSON.stringify(settings));
    document.documentElement.dataset.theme = settings.darkmode ? 'dark' : 'light';
  }, [settings]);

  /** A page is asked to save before anything else, or itself anew, takes its place. */
  const change = async (next: Partial<Settings>, guid = open) => {
    await leave.current();
    leave.current = async () => {};
    await refresh();
    setSettings(before => ({ ...before, ...next }));
    setOpen(guid);
    setVisit(count => count + 1);
  };
  const show = (guid?: string) => change(program.showsNote ? {} : { program: 'kordo' }, guid);

  const { client, locale, darkmode, device, panel } = settings;
  const note = notes.find(({ guid }) => guid === open);
  const program = programFor(settings.program, note);
  /** With a program comes a note that it can show. */
  const choose = async (id: string) => {
    const next = programs.find(candidate => candidate.id === id)!;
    const fits = (candidate: Note) => ownerOf(candidate) === (next.opens && next);
    if (!next.showsNote) return change({ program: id });
    const fitting = note && fits(note) ? note : notes.find(fits);
    const shown = fitting ?? (await notesClient.create(next.newNote ?? {}));
    await change({ program: id }, shown.guid);
  };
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
      <main>
        <Shelf
          notes={notes}
          open={open}
          onOpen={show}
          onCreate={async () => {
            const created = await notesClient.create(program.newNote ?? {});
            await show(created.guid);
          }}
          onShare={() => share.current?.()}
          onRename={async ({ guid, title }) => {
            const renamed = prompt('Title', title);
            if (renamed === null) return;
            await leave.current();
            leave.current = async () => {};
            await notesClient.update(guid, { title: renamed });
            await change({});
          }}
          onDelete={async ({ guid, title }) => {
            if (!confirm(`Delete “${title || 'Untitled'}”?`)) return;
            // What is gone isn't saved once more.
            if (guid === open) leave.current = async () => {};
            await notesClient.remove(guid);
            const left = await refresh();
            if (guid === open) await change({}, left[0]?.guid);
          }}
        />
        {(note || !program.showsNote) && (
          <ProgramFrame
            key={`${visit} ${program.showsNote && open}`}
            program={program}
            settings={settings}
            device={device}
            note={note}
            onSaved={savedNote =>
              setNotes(before =>
                before.some(({ guid }) => guid === savedNote.guid)
                  ? before.map(other => (other.guid === savedNote.guid ? savedNote : other))
                  : [savedNote, ...before],
              )
            }
            openNote={show}
            onOpen={(leavePage, sharePage) => {
              leave.current = leavePage;
              share.current = sharePage;
            }}
          />
        )}
        {panel && <BridgePanel />}
      </main>
    </>
  );
}
