import { type CellOption, typingCellTypes } from '../../base/tables/cellTypeInfo';
import type { DropRules } from '../shared/moving/dropRules';

export type CellType =
  | 'text'
  | 'number'
  | 'percent'
  | 'currency'
  | 'singleSelect'
  | 'multipleSelect'
  | 'member'
  | 'checkBox'
  | 'date'
  | 'attachment'
  | 'degree'
  | 'progressBar'
  | 'createTime';

export interface CurrencyType {
  key: string;
  title: string;
  titleLocalizationKey: string;
  symbol: string;
}

const text = (name: string) => `TablepopupConstant:${name}`;

export const currencyTypeList: readonly CurrencyType[] = [
  { key: 'RMB', title: '人民币', titleLocalizationKey: text('currency type rmb'), symbol: '¥' },
  { key: 'dollar', title: '美元', titleLocalizationKey: text('currency type dollar'), symbol: '$' },
  { key: 'EURO', title: '欧元', titleLocalizationKey: text('currency type euro'), symbol: '€' },
];

export interface DecimalRecord {
  value: string;
  title: string;
  titleLocalizationKey?: string;
  /** What a value looks like, by type. */
  eg?: { readonly [type: string]: string };
}

const places = (value: string, number: string, percent: string, currency: string): DecimalRecord => ({
  value,
  title: value,
  eg: { number, percent, currency },
});

export const decimalList: readonly DecimalRecord[] = [
  { value: 'none', title: '不限制', titleLocalizationKey: text('decimal limitation') },
  places('0', '1234', '12%', '$12'),
  places('1', '1234.1', '12.3%', '$12.1'),
  places('2', '1234.10', '12.34%', '$12.12'),
  places('3', '1234.100', '12.341%', '$12.123'),
  places('4', '1234.1000', '12.3410%', '$12.1234'),
];

export const dateFormatList = [
  { format: 'YYYY/MM/DD', title: '1999/09/09' },
  { format: 'YYYY/M/D', title: '1999/9/9' },
  { format: 'YYYY年M月D日', title: '1999年9月9日' },
  { format: 'MM/DD/YYYY', title: '09/09/1999' },
  { format: 'M/D/YYYY', title: '9/9/1999' },
] as const;

/** What a type's settings can be, and what they are at first. */
export interface CellTypeChoices {
  decimals?: readonly DecimalRecord[];
  currencyTypes?: readonly CurrencyType[];
  formats?: readonly { format: string; title: string }[];
  showTime?: boolean;
  options?: readonly CellOption[];
  icon?: readonly { key: string }[];
  maxDegree?: readonly number[];
  /** An index into `maxDegree`. */
  defaultDegree?: number;
  min?: number;
  max?: number;
}

export interface CellTypeRecord extends DropRules {
  type: CellType;
  title: string;
  titleLocalizationKey: string;
  data: CellTypeChoices | null;
  /** The content is typed; else it is set by a picker or a control. */
  canInput: boolean;
  /** The cell gets its behaviour when it is first seen. */
  deferredRender: boolean;
  /** A layer over the content shows the value. */
  needViewContainer: boolean;
  /** A mark shows that the content is no value of the type. */
  needVerify: boolean;
  analyticsLabel: string;
}

type Flag = 'deferred' | 'layer' | 'verify';

const record = (
  type: CellType,
  title: string,
  key: string,
  analyticsLabel: string,
  data: CellTypeChoices | null,
  flags: readonly Flag[],
  drops: DropRules = { allowedDropNodes: null },
): CellTypeRecord => ({
  type,
  title,
  titleLocalizationKey: text(key),
  data,
  canInput: typingCellTypes.includes(type),
  deferredRender: flags.includes('deferred'),
  needViewContainer: flags.includes('layer'),
  needVerify: flags.includes('verify'),
  analyticsLabel,
  ...drops,
});

const numeric: readonly Flag[] = ['layer', 'verify'];
const dates = { formats: dateFormatList, showTime: false };
const degrees = { icon: [{ key: 'bulb' }], maxDegree: [1, 2, 3, 4, 5, 6, 7, 8, 9, 10], defaultDegree: 4 };

/** Every type that a column can have, in the order in which they are offered. */
export const cellTypeTable: readonly CellTypeRecord[] = [
  record('text', '文本', 'text title', 'switch_to_text', null, [], { blockedDropNodes: 'hr' }),
  record('number', '数字', 'number title', 'switch_to_number', { decimals: decimalList }, numeric),
  record('percent', '百分比', 'percent title', 'switch_to_percentage', { decimals: decimalList }, numeric),
  record(
    'currency',
    '货币',
    'currency title',
    'switch_to_currency',
    { decimals: decimalList, currencyTypes: currencyTypeList },
    numeric,
  ),
  record('singleSelect', '单选项', 'single select title', 'switch_to_single_option', { options: [] }, []),
  record(
    'multipleSelect',
    '多选项',
    'multiple select title',
    'switch_to_multiple_option',
    { options: [] },
    [],
  ),
  record('member', '成员', 'member title', 'switch_to_member', {}, []),
  record('checkBox', '复选框', 'checkbox title', 'switch_to_checkbox', {}, ['deferred']),
  record('date', '日期', 'date title', 'switch_to_date', dates, ['deferred', 'layer']),
  record('attachment', '附件', 'attachment title', 'switch_to_attachment', {}, ['layer'], {
    allowedDropNodes: 'file,image,video,audio',
  }),
  record('degree', '程度', 'degree title', 'switch_to_degree', degrees, ['deferred', 'layer']),
  record('progressBar', '进度条', 'progress bar title', 'switch_to_progress_bar', { min: 0, max: 100 }, [
    'deferred',
    'layer',
  ]),
  record('createTime', '创建时间', 'create time title', 'switch_to_create_time', dates, [
    'deferred',
    'layer',
  ]),
];

/** Whether dropped content may enter a cell at all. */
export const acceptsDrops = ({ allowedDropNodes }: CellTypeRecord): boolean => allowedDropNodes !== null;

/** The most options that a select column can have. */
export const mostOptions = 20;
