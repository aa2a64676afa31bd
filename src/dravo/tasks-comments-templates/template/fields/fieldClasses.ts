/*
 * Maps the type of a template field to the class that reads its value and sets it up. The Record
 * type makes the compiler demand an entry for every type in FieldType.
 */
import type { FieldInfo, FieldType } from '../FieldInfo';
import { Field } from './Field';
import { LinkField } from './LinkField';
import { AddressField, EmailField, LinkedInField, PhoneField, TwitterField, WeiboField } from './linkFields';
import { PlainTextArea, PlainTextField, TitleField } from './textFields';

export const fieldClasses: Record<FieldType, new (info: FieldInfo) => Field> = {
  title: TitleField,
  field: PlainTextField,
  textarea: PlainTextArea,
  phone: PhoneField,
  email: EmailField,
  twitter: TwitterField,
  linkedin: LinkedInField,
  facebook: LinkField,
  weibo: WeiboField,
  address: AddressField,
  'profile-image': Field,
};
