import type { NetworkScope } from '../../Controllers/shell/ctrl_Network';
import { placeholder } from '../../framework';

export const NetworkError = (scope: NetworkScope) =>
  placeholder('failed', 'There is no connection to the internet.', {
    text: 'Retry',
    run: scope.NetworkCheck,
  });
