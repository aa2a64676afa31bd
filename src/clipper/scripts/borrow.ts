/*
 * Calls borrowBuiltins once, as soon as the script runs.
 */
import { borrowBuiltins } from '../page/builtins';

borrowBuiltins();
