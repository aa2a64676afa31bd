import type { DialogAnswer, DialogName, DialogRequest } from '../../src/common/host/PlatformCapabilitiesApp';

/** Shows a dialog; resolves with the user's answer. */
export type Ask = (kind: DialogName, request: DialogRequest) => Promise<DialogAnswer>;

/** Asks for one line of text. Answers none if the user thinks better of it. */
export async function askText(ask: Ask, titleText: string, label: string, initialValue = '') {
  const formElements = [{ type: 'textInput', id: 'text', label, initialValue }];
  const { result, values } = await ask('showFormDialog', { titleText, formElements });
  return result === 'submitted' ? String(values?.text?.value ?? '') : undefined;
}
