import './borrow';
import { returnBuiltins } from '../page/builtins';
import { publish } from '../page/clipperWindow';
import { queryLib } from '../queryLib/queryLib';

publish('queryLibLuzenta', queryLib);
returnBuiltins();
