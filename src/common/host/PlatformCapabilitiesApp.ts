import type { Logger } from '../log/loggers';
import { uniqueKey } from '../store/uniqueKey';

interface Capability {
  /** The versions that the page can talk to. */
  versions: readonly string[];
  request: string;
  resolve: string;
}

/** The dialogs that a host may draw in the page's place. */
export const PlatformCapability = {
  confirmAlert: { versions: ['1'], request: 'showConfirmAlert', resolve: 'resolveConfirmAlert' },
  optionsPopup: { versions: ['1'], request: 'showOptionsPopup', resolve: 'resolveOptionsPopup' },
  formDialog: { versions: ['1', '2'], request: 'showFormDialog', resolve: 'resolveFormDialog' },
  actionNotification: {
    versions: ['1'],
    request: 'showActionNotification',
    resolve: 'resolveActionNotification',
  },
  datePicker: { versions: ['1'], request: 'showDatePicker', resolve: 'resolveDatePicker' },
} as const satisfies Record<string, Capability>;

export type CapabilityName = keyof typeof PlatformCapability;

const names = Object.keys(PlatformCapability) as CapabilityName[];
const resolveCommands: string[] = names.map(name => PlatformCapability[name].resolve);

/** The notifications that ask for a dialog, and the commands that answer them. */
export type DialogName = (typeof PlatformCapability)[CapabilityName]['request'];
export type DialogReply = (typeof PlatformCapability)[CapabilityName]['resolve'];

/** What a host's dialog shows; each kind has some of this. */
export interface DialogRequest {
  correlationId?: string;
  titleText?: string;
  bodyText?: string;
  messageText?: string;
  confirmText?: string;
  submitText?: string;
  actionText?: string;
  cancelText?: string;
  options?: { id: string; label: string }[];
  formElements?: {
    type: string;
    id?: string;
    label?: string;
    initialValue?: string;
    isRequired?: boolean;
    content?: string;
  }[];
}

/** What the user did in a host's dialog. */
export interface DialogAnswer {
  correlationId?: string;
  result?: string;
  /** Of an options popup. */
  selectedOptionId?: string;
  /** Of a form, by the field's id. */
  values?: Record<string, { value?: unknown }>;
}

export interface UseRequest {
  type: CapabilityName;
  payload?: Record<string, unknown>;
  /** Takes the host's answer. */
  callback?(answer?: DialogAnswer): void;
}

export interface CapabilitiesOptions<Config> {
  log: Logger;
  notify: (name: string, info: object) => unknown;
  /** The versions that the host declares, by capability. */
  declared: (config: Config) => { readonly [name: string]: unknown };
}

/** Lets any part of the page ask for a host dialog and hear the answer, which comes as a command. */
export class PlatformCapabilitiesApp<Config = void> {
  readonly appType = 'background';
  readonly runCommands = ['platform-use'];
  readonly queries = ['platform-version-for'];
  readonly execCommands = resolveCommands;
  capabilityVersions: Partial<Record<CapabilityName, string | null>> = {};
  readonly pendingCallbacks = new Map<string, UseRequest['callback']>();

  constructor(private readonly options: CapabilitiesOptions<Config>) {}

  init(): void {}

  setup(config: Config): boolean {
    try {
      const declared = this.options.declared(config);
      for (const name of names) {
        const versions: readonly unknown[] = PlatformCapability[name].versions;
        this.capabilityVersions[name] = versions.includes(declared[name]) ? (declared[name] as string) : null;
      }
      return true;
    } catch (error) {
      this.options.log.error('app setup failed', error);
      return false;
    }
  }

  cleanup(): boolean {
    this.capabilityVersions = {};
    this.pendingCallbacks.clear();
    return true;
  }

  use(
    type: CapabilityName,
    payload: Record<string, unknown> = {},
    callback?: UseRequest['callback'],
  ): boolean {
    const { request } = PlatformCapability[type];
    const correlationId = uniqueKey();
    this.pendingCallbacks.set(correlationId, callback);
    payload.correlationId = correlationId;
    this.options.notify(request, payload);
    return true;
  }

  run(name: string, request: UseRequest): boolean {
    return name === 'platform-use' && this.use(request.type, request.payload, request.callback);
  }

  versionFor(capability: CapabilityName): string | null | undefined {
    return this.capabilityVersions[capability];
  }

  query(name: string, capability: CapabilityName): unknown {
    return name === 'platform-version-for'
      ? this.versionFor(capability)
      : Promise.reject(new Error(`unknown query ${name}`));
  }

  execCommand(name: string, answer?: DialogAnswer): boolean {
    return resolveCommands.includes(name) && this.resolveInteraction(answer?.correlationId, answer);
  }

  queryCommandEnabled(name: string): boolean {
    return resolveCommands.includes(name);
  }

  queryCommandValue(): void {}

  /** Hands the host's answer to whoever asked. Each request is answered once. */
  resolveInteraction(correlationId: string | undefined, answer?: DialogAnswer): boolean {
    if (!correlationId || !this.pendingCallbacks.has(correlationId)) return false;
    const callback = this.pendingCallbacks.get(correlationId);
    this.pendingCallbacks.delete(correlationId);
    if (typeof callback === 'function') callback(answer);
    return true;
  }
}
