import type { fn_PosConvRequest } from '../../communicator/requests';

/** Shares that leave the client's depository account with a conversion. */
export interface DeliveredConversion {
  readonly requests: readonly Readonly<fn_PosConvRequest>[];
  /** How many of them the depository has to authorise. */
  readonly quantity: number;
}

/** What a conversion into delivery needs of the client's depository before it can go out. False keeps it here. */
export async function authoriseConversion(_conversion: DeliveredConversion): Promise<boolean> {
  return true;
}
