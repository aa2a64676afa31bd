import './borrow';
import { returnBuiltins } from '../page/builtins';
import { publish } from '../page/clipperWindow';
import { PageInfo } from '../pageInfo/PageInfo';

publish('PageInfo', PageInfo);
returnBuiltins();
