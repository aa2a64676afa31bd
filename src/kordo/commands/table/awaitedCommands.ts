import type { CommandName } from '../../base/commands/commandNames';

/**
 * The commands without a module, by what they wait for. Until that is there every call of them answers
 * false, and a host that asks first hears that they can't run.
 */
export const awaitedCommands = {
  'word from the host on what it means by them': [
    'changes.v2',
    'copyblock',
    'find',
    'setSelectionToNode',
    'updateUserInfo',
    // The page answers this one before it gets here.
    'setbookcover',
  ],
} as const satisfies { readonly [what: string]: readonly CommandName[] };
