import { Global } from './Global';
import type { Field } from './text';

const OWN = {
  userId: 'UserId',
  groupId: 'GroupId',
  userCode: 'UserCode',
  groupCode: 'GroupCode',
  template: 'SITemplateId',
  manager: 'ManagerVersion',
} as const;

/** Who asks, as the fields of his request say it: `...ofClient('userId', 'template')`. */
export const ofClient = (...names: (keyof typeof OWN)[]): Field[] =>
  names.map((name) => [name, Global.User[OWN[name]]]);
