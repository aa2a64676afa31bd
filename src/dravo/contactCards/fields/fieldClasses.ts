/*
 * Maps each field type to the class that `Template.setupFields` creates for it. The `Record` type
 * makes a new `FieldType` without an entry fail to compile; `profile-image` is shown but not
 * edited.
 */
import type { FieldInfo, FieldType } from '../FieldInfo';
import { type Field, NoopField } from './Field';
import {
  AddressField,
  EmailField,
  FacebookField,
  LinkedInField,
  PhoneField,
  TwitterField,
  WeiboField,
} from './linkFields';
import { PlainTextArea, PlainTextField, TitleField } from './textFields';

export const fieldClasses: Record<FieldType, new (info: FieldInfo) => Field> = {
  title: TitleField,
  field: PlainTextField,
  textarea: PlainTextArea,
  phone: PhoneField,
  email: EmailField,
  twitter: TwitterField,
  linkedin: LinkedInField,
  facebook: FacebookField,
  weibo: WeiboField,
  address: AddressField,
  'profile-image': NoopField,
};
