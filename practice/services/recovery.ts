/*
 * Handles captchas, the change of a PTN, the recovery of login details and the unlocking of an
 * account, and supplies the settings and texts that go with them. Requests that concern a client
 * find it first and then change that client object or answer with a message. A captcha is drawn in
 * turn and sent with its position, which must come back with the answer to be checked.
 */
import { captchas } from '../captchas';
import { clientOf, clients } from '../clients';
import { type Call, type Reply, refusal, reply, type ServiceMethods, type Texts, worldPart } from '../types';

const TESSVAL = 'TessvalJSONWCF.svc';
const TRADING = 'TradingJSONWCF.svc';

const recoveryFields = [
  { nParameterId: 1, sDisplayName: 'Registered e-mail or mobile', sValidationType: 'E,M', sParamValue: '' },
  { nParameterId: 2, sDisplayName: 'PAN', sValidationType: 'P', sParamValue: '' },
  { nParameterId: null, sDisplayName: '', sValidationType: null, sParamValue: '' },
  { nParameterId: 4, sDisplayName: 'Secret question', sValidationType: 'Q', sParamValue: 'ON' },
  { nParameterId: 5, sDisplayName: 'Captcha', sValidationType: 'C', sParamValue: 'ON' },
  { nParameterId: 6, sDisplayName: '', sValidationType: '', sParamValue: 'A,B,C,2,3,4' },
];

const UNLOCK = '9';
/**
 * Replies for single modes. A mode without an entry here gets the message about the e-mail address
 * in recover.
 */
const RECOVERED: Record<string, string | undefined> = {
  1: 'A new PTN has been sent to your mobile.',
  2: 'A new password and a new PTN have been sent to you.',
  99: '',
};

/**
 * For the unlock mode it only gives the message, whose text 11008 comes from the table at the end;
 * the lock itself is lifted by unlock.
 */
function recover(call: Call): Reply {
  const client = clientOf(call);
  if (!client) return refusal('These details belong to no client.');
  const mode = call.fields['1121'] ?? '';
  if (mode === UNLOCK) return reply(call.world.texts['11008']!);
  return reply(RECOVERED[mode] ?? 'A new password has been sent to your e-mail address.');
}

/**
 * The reply is the same whether or not a client was found.
 */
function unlock(call: Call): Reply {
  const client = clientOf(call);
  if (client) client.isLocked = false;
  return reply('');
}

/** In their order, so that another one comes each time. */
const captchaTurns = worldPart(() => ({ next: 0 }));

function drawCaptcha({ world }: Call): Reply {
  const texts = Object.keys(captchas);
  // The remainder makes the turns start again: with three captchas the numbers run 0, 1, 2, 0. The
  // number goes out in front of the picture, so that the check knows which one was shown.
  const number = captchaTurns(world).next++ % texts.length;
  return reply(`${number}|${captchas[texts[number]!]}`);
}

function checkCaptcha({ text }: Call): Reply {
  // Expects the number from drawCaptcha, then "|", then the typed characters, as in "2|answer".
  // Both functions must list the keys in the same order, since the number is a position in that
  // list. Upper and lower case must match.
  const [number, answer] = text.split('|');
  return Object.keys(captchas)[Number(number)] === answer ? reply('') : refusal('The characters are wrong.');
}

export const methods: ServiceMethods = {
  [`${TESSVAL}/GetCaptcha`]: drawCaptcha,
  [`${TESSVAL}/ValidateCaptcha`]: checkCaptcha,
  [`${TRADING}/GetChangePTNForTrevianApp`]: ({ fields, session, world }) => {
    const client = session && clients(world).get(session.account.userId);
    if (client?.code !== fields['8000']) return refusal('The old PTN is wrong.');
    // Set on the client object itself, so that the next change is compared with the new code.
    client!.code = fields['8001']!;
    return reply('Your PTN has been changed.');
  },

  [`${TESSVAL}/GetForgotPasswordParamList`]: () => reply(JSON.stringify({ Table: recoveryFields })),
  // Each question is a number and its text joined by "|", with "$" between the questions.
  [`${TESSVAL}/CalyrGetSecretQuestions`]: () => reply("1|Your first school?$2|Your mother's birthplace?"),
  [`${TESSVAL}/GetCipherType`]: () => reply('3'),
  [`${TESSVAL}/ValidateCipherForUser`]: () => reply(''),
  [`${TESSVAL}/SendForgotpwdRequest`]: recover,
  [`${TESSVAL}/UnlockAccount`]: unlock,
};

export const configuration: Texts = {
  CAPTCHA_ACTIVE_STATUS: 'ON',
  UNLOCK_ACCOUNT: 'ON',
  '2FA_RESETPASSWORD': 'ON',
  VIVORIR_ECIPHER_STATUS: 'ON',
  VIVORIR_CIPHERGRID_STATUS: 'ON',
  CONST_VAL_EXCHANGEPLAZA: 'OFF',
};

/**
 * The key 11008 must stay, because recover reads that text without a fallback.
 */
export const texts: Texts = {
  11008: 'Your account has been unlocked.',
  TSVK4: 'The user id has at most 10 characters',
  TSVK18: 'Enter your group id',
  TSVK170: 'Answer the secret question',
  TSVK171: 'Choose what to reset',
};
