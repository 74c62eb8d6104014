/** How a payment travels from a bank: the bank itself, or one of the services that it works with. */
export interface RouteRow {
  sBankName: string;
  /** Its parts are joined by "#^#". */
  sBankId: string;
}

export interface Route {
  name: string;
  masterBankId: string;
  bankId: string;
  /** As the payment page wants them. */
  MappedBankId: string;
  AgencyID: string;
  /** Only the client's own, registered accounts may pay. */
  blocksOthers: boolean;
  BlockThirdParty: string;
  BankGroupId: string;
}

export function readRoute({ sBankName, sBankId }: RouteRow): Route | undefined {
  const parts = sBankId.split('#^#');
  const [masterBankId = '', bankId = '', mapped = '', agency = '', BlockThirdParty = '', BankGroupId = ''] =
    parts;
  if (parts.length < 4) return undefined;
  return {
    name: sBankName,
    masterBankId,
    bankId,
    MappedBankId: mapped.includes('-') ? mapped.split('-')[1]! : mapped,
    AgencyID: agency.replace(' ', ','),
    blocksOthers: BlockThirdParty === '1',
    BlockThirdParty,
    BankGroupId,
  };
}

const among = (...ids: string[]) => {
  const known = new Set(ids);
  return (id: string | undefined) => id !== undefined && known.has(id.toUpperCase());
};

/** Banks that can keep the money for the broker in the client's account, and let it go again. */
export const canHold = among(
  'PNBHOLD',
  'INGHOLD',
  'CBIHOLD',
  'OBCHOLD',
  'INDIANHOLD',
  'HDFCS2S',
  'ANDHRA',
  'UBIHOLD',
  'BOB',
);
export const onlyHolds = among('ANDHRA');
export const needsBrokerCode = among('BOMHOLD', 'FED');
export const tellsBalance = among('SIBHOLD', 'BOB');
export const takesCharge = (id: string | undefined): boolean =>
  id === 'ATOMPG' || id === 'BILL' || id?.toUpperCase() === 'TECHVIEW1';
