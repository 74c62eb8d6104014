import { reply, type ServiceMethods } from '../types';

const taken = () => reply('');

export const methods: ServiceMethods = {
  'TessvalJSONWCF.svc/LogError': taken,
  'TessvalJSONWCF.svc/LogCMOTRequest': taken,
  'TessvalJSONWCF.svc/LogBQBackOfficeRequest': taken,
};
