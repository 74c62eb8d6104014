/** Buy-in and sell-out auctions of commodities, and the trading in both. */
export const AUCTION_INSTRUMENTS = ['AUCBI', 'AUCSO', 'AUCTBI', 'AUCTSO'] as const;

export function isAuction(instrument: string): boolean {
  return (AUCTION_INSTRUMENTS as readonly string[]).includes(instrument);
}
