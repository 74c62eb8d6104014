import { expect, test, vi } from 'vitest';
import { takeFailures } from '../../tests/setup';
import { formatDate } from './dates';
import { Global } from './Global';
import { fn_HashTable } from './HashTable';
import { fn_NumericOnly, fn_Text_NumAlphaKeyPress, fn_Text_NumAlphaKeyPressForProfile } from './keyFilters';
import { fn_LogManager } from './LogManager';
import { PubSub } from './pubsub';
import { fn_StringBuilder } from './StringBuilder';
import { fn_Validations } from './Validations';

test('a dictionary counts its keys and lists whole numbers first', () => {
  const table = new fn_HashTable<string | undefined>();
  for (const key of ['10', 'b', 2, 'a', '1']) expect(table.Add(key, `old ${key}`)).toBeUndefined();
  expect(table.keys()).toEqual(['1', '2', '10', 'b', 'a']);
  expect(table.Add('2', 'new')).toBe('old 2');
  expect([table.removeItem('none'), table.removeItem(10), table.Count()]).toEqual([undefined, 'old 10', 4]);
  table.Add('empty', undefined);
  expect([table.hasItem('empty'), table.hasItem('toString'), table.getItem('toString')]).toEqual([
    true,
    false,
    undefined,
  ]);
});

test('a builder takes numbers and flags, and ignores what is empty', () => {
  const text = new fn_StringBuilder();
  for (const piece of [0, '', null, undefined, 0.1, true, 'a']) text.Append(piece);
  expect(text.toString()).toBe('00.1truea');
  expect(() => text.Append({} as never)).toThrow('Unexpected object type');
});

test('price subscriptions act at once, everything else in its own task, newest subscriber first', async () => {
  const hub = new PubSub();
  const heard: string[] = [];
  const listen = (name: string) => (topic: string, argument: unknown) =>
    heard.push(`${name} ${topic} ${argument}`);
  expect(hub.publish('MTLRES', 'lost')).toBe(false);
  expect(hub.subscribe('MTLRES', listen('first'))).toBe('0');
  const second = hub.subscribe('MTLRES', listen('second'));
  hub.subscribe('MTLREQ', listen('channel'));
  hub.publish('MTLRES', 1);
  hub.publish('MTLREQ', 2 as never);
  expect(heard).toEqual(['channel MTLREQ 2']);
  hub.subscribe('MTLRES', listen('late'));
  expect([hub.unsubscribe(second), hub.unsubscribe(second), hub.unsubscribe([second])]).toEqual([
    second,
    false,
    false,
  ]);
  await new Promise((done) => setTimeout(done, 5));
  expect(heard.slice(1)).toEqual(['late MTLRES 1', 'first MTLRES 1']);
});

test('who unsubscribes during a delivery is not called any more, who subscribes is called next time', () => {
  const hub = new PubSub();
  const heard: string[] = [];
  const older = hub.subscribe('MTLREQ', () => heard.push('older'));
  hub.subscribe('MTLREQ', () => heard.push('oldest but one'));
  const self = hub.subscribe('MTLREQ', () => {
    heard.push('self');
    hub.unsubscribe(older);
    hub.unsubscribe(self);
    hub.subscribe('MTLREQ', () => heard.push('new'));
  });
  hub.publish('MTLREQ');
  expect(heard).toEqual(['self', 'oldest but one']);
  hub.publish('MTLREQ');
  expect(heard.slice(2)).toEqual(['new', 'oldest but one']);
});

test('the failures of a form come back as one text, field by field', () => {
  const checks = new fn_Validations();
  checks.AddError('Price', 'a1');
  checks.AddError('Quantity', 'b1');
  checks.AddError('Price', 'a2');
  expect(checks.GetErrorMessage()).toBe('a1<br>\na2<br>\nb1<br>');
  expect([checks.HasErrors, checks.errorList.Count()]).toEqual([true, 2]);
  checks.RemoveAllErrors();
  checks.AddError('Quantity', 'c');
  expect(checks.GetErrorMessage()).toBe('c<br>');
});

test('a failure line loses the characters that the log cannot hold', () => {
  const send = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', send);
  new fn_LogManager().WriteLog('Exception: "a|b=c"', 'fn_Load()', 'Watch_Model');
  expect(send).toHaveBeenCalledWith(
    expect.stringMatching(/LogError$/),
    expect.objectContaining({
      body: JSON.stringify({
        strRequest: 'MESSAGE=Exception "a|b=c"|FUNCTIONNAME=fnLoad|FILENAME=WatchModel|INFOFLAG=',
      }),
    }),
  );
  vi.unstubAllGlobals();
});

test('dates are read day first, compared as days and written by mask', () => {
  const methods = Global.CommonMethods;
  expect(methods.CompareDate('1-4-2021', '>', '31-3-2021')).toBe(true);
  expect(methods.CompareDate('01-04-2021', '<=', '1-4-2021')).toBe(true);
  expect(methods.CompareDate('1-4-2021', '>', '2021-4-1')).toBe(false);
  expect(methods.CompareDate('2021-4-1', '<', '1-4-2021')).toBe(false);
  const late = new Date(2021, 0, 5, 23, 59);
  const early = new Date(2021, 0, 6, 0, 1);
  expect([methods.CalculateDays(late, early), methods.CalculateDays(early, late)]).toEqual([1, 1]);
  expect(methods.CalculateDays(late, undefined)).toBeUndefined();
  expect(takeFailures()).toHaveLength(1);
  expect(formatDate(new Date(2020, 11, 31, 23, 5, 58), 'ddmmmyyyy HH:MM:ss')).toBe('31Dec2020 23:05:58');
  expect(formatDate(new Date(2021, 2, 1), 'dd-mm-yyyy')).toBe('01-03-2021');
});

test('months, result columns and typed decimals', () => {
  const methods = Global.CommonMethods;
  expect(['JAN', 'DEC', 'jan'].map(methods.getNumericMonth)).toEqual(['00', '11', '']);
  expect(['01', '12', '13', 3].map(methods.GetMonthFormat)).toEqual(['JAN', 'DEC', '13', 3]);
  expect(methods.ChangeDateFormat(['Year202103', 'CompanyName', 'Year202012'], 'Year')).toEqual([
    { DateId: 'Year202103', Date: 'MAR 2021' },
    { DateId: 'Year202012', Date: 'DEC 2020' },
  ]);
  expect([methods.DecDigits('12.', 0), methods.DecDigits('12.5', 0), methods.DecDigits('1.50', 1)]).toEqual([
    true,
    false,
    false,
  ]);
});

test('a client may do what the server allows', () => {
  const methods = Global.CommonMethods;
  const facility = (nBitValue: string | number, nAllowedSegment: string | number) => {
    Global.User.ClientfacilityDic = new fn_HashTable();
    Global.User.ClientfacilityDic.Add('MOBILE', { Type: 'MOBILE', nBitValue, nAllowedSegment });
    methods.SetBlockTemplateId();
    return [
      Global.User.BlockTemplateId,
      ...[1, '2', 8].map((id) => methods.IsAllowedClientFacility('MOBILE', id)),
    ];
  };
  expect(methods.IsAllowedClientFacility('MOBILE', 1)).toBe(true);
  expect(facility('1', 9)).toEqual([101, true, false, true]);
  expect(facility(1, '2064')).toEqual([104, false, false, false]);
  expect(facility('1', 2048)).toEqual([103, false, false, false]);
  expect(facility('1', 6)).toEqual([104, false, true, false]);
  expect(facility('1', '')).toEqual([104, false, false, false]);
  expect(facility('0', 1)).toEqual([104, true, true, true]);
  expect(methods.IsAllowedClientFacility('MOBILE')).toBe(false);
  expect([methods.IsMktDataAllowed(1), methods.IsLoginAllowed(1)]).toEqual([false, false]);
});

test('a name takes letters, digits, "-" and "&"; a number only digits', () => {
  const typed = (filter: (event: KeyboardEvent) => boolean, id = '') =>
    [...'a9-& .'].filter((character) => {
      const preventDefault = vi.fn();
      const event = { charCode: character.charCodeAt(0), target: { id }, preventDefault };
      const accepted = filter(event as unknown as KeyboardEvent);
      expect(preventDefault).toHaveBeenCalledTimes(accepted ? 0 : 1);
      return accepted;
    });
  expect(typed(fn_NumericOnly).join('')).toBe('9');
  expect(typed(fn_Text_NumAlphaKeyPress).join('')).toBe('a9');
  expect(typed(fn_Text_NumAlphaKeyPressForProfile).join('')).toBe('a9-&');
  expect(typed(fn_Text_NumAlphaKeyPressForProfile, 'AddNewTemplate').join('')).toBe('a9-');
});
