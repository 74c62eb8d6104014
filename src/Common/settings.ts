/** What a build is made with. Each value comes from the environment of the build; none is secret. */
export interface BuildSettings {
  /** Address under which the broker's JSON services stand. */
  baseUrl: string;
  /** A test build asks for the base address once and keeps it on the device. */
  testBuild: boolean;
  /** The server's RSA public key as `<RSAKeyValue>` text. */
  rsaPublicKey: string;
  /** A new password may not be the one that the server gives to everybody. */
  defaultServerPassword: string;
  /** Stands in the password field of an automatic login, which the server admits by its flag. */
  fillerPassword: string;
  /** Address of the pictures of which a map is put together; empty where the broker has no map service. */
  mapTiles: string;
  mapKey: string;
  /** Where a visitor opens a trading account by himself; empty where the broker has no such site. */
  eKYCAddress: string;
  /** Under which the back office keeps its books: those of shares and derivatives, and of commodities. */
  firmNumber: string;
  commodityFirmNumber: string;
  mutualFundMemberName: string;
  mutualFundMemberPassword: string;
  mutualFundDistributorCode: string;
  /** By which the news service knows the broker. */
  newsClientCode: string;
  /** Field name and the two values by which a notice is accepted or rejected. */
  noticeStatus: { tag: string; accepted: string; rejected: string };
}

const built = (import.meta.env ?? {}) as Record<string, string | undefined>;

export const settings: BuildSettings = {
  baseUrl: built['VITE_BASE_URL'] ?? '/',
  testBuild: built['VITE_TEST_BUILD'] === 'true',
  rsaPublicKey: built['VITE_RSA_PUBLIC_KEY'] ?? '',
  defaultServerPassword: built['VITE_DEFAULT_SERVER_PASSWORD'] ?? '',
  fillerPassword: built['VITE_FILLER_PASSWORD'] ?? 'a00000000000',
  mapTiles: built['VITE_MAP_TILES'] ?? '',
  mapKey: built['VITE_MAP_KEY'] ?? '',
  eKYCAddress: built['VITE_EKYC_URL'] ?? '',
  firmNumber: built['VITE_BQ_FIRM_NUMBER'] ?? '',
  commodityFirmNumber: built['VITE_BQ_COMMODITY_FIRM_NUMBER'] ?? '',
  mutualFundMemberName: built['VITE_MF_MEMBER_NAME'] ?? '',
  mutualFundMemberPassword: built['VITE_MF_MEMBER_PASSWORD'] ?? '',
  mutualFundDistributorCode: built['VITE_MF_DISTRIBUTOR_CODE'] ?? '',
  newsClientCode: built['VITE_NEWS_CLIENT_CODE'] ?? 'QY',
  noticeStatus: {
    tag: built['VITE_NOTICE_STATUS_TAG'] ?? 'NoticeStatus',
    accepted: built['VITE_NOTICE_ACCEPTED'] ?? 'A',
    rejected: built['VITE_NOTICE_REJECTED'] ?? 'R',
  },
};
