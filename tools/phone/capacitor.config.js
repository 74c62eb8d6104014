/** The command line reads its settings from here: `tools/phone.mjs` hands them over for each run. */
export default JSON.parse(process.env.PHONE_CONFIG);
