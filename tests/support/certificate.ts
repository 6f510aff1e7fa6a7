/** A certificate that nobody trusts, valid until 2125. Its password begins and ends with a blank. */
export const password = ' clave ';

export const certificate = Buffer.from(
  `MIIEDAIBAzCCA8IGCSqGSIb3DQEHAaCCA7MEggOvMIIDqzCCAmIGCSqGSIb3DQEHBqCCAlMwggJPAgEAMIICSAYJKoZIhvcNAQcB
  MFcGCSqGSIb3DQEFDTBKMCkGCSqGSIb3DQEFDDAcBAj22uRXiB1IXgICCAAwDAYIKoZIhvcNAgkFADAdBglghkgBZQMEASoEEBKU
  XaTr8bgX2Oncs/vQhXiAggHgAPT914ABCroDpVjePi9kfr2s04ue1tDSHcpFawTDsXTSXQH5jkG3LpXMDDQqUSUnr0S/37jSTLys
  WCw+GaJeU3xenOB1F39qgKf0ZhTZDx6eLRyrbULyYouVYXjxjjrXIMe3iJU+A9LdHqLY9V3g81svpY8k2dooeEEati0Veiw8c+CU
  QahuNnkgOsQgnC4GV4ubn3b8e4df+QMGskfnsXjObWo4yiTJSd2DrxPV9JaxcnoiD4OuUKayAWvElSbFnO3QoGP8cEthetHKRbUr
  r8HPn/ubHMTeVr166niM27EG8CL0Y0QO65bIefg51Re+bHEvTHCyGV1nQbo5XAsR2cE7/w4ckz+YAq+jwjkjWEyYu3tmW29AUpmU
  PrbtQjXX4vobhpZw+F+AM2yeyYrxmddo5PbobF8a8+oqQF6d8OkVqsSZbE57FLddZMn/EnrACxsCGOmxXVqADSyTlxlMZHSKlqTW
  KoAoQPHflZlkPVxKu6KLlRXb9/K/JVNYJvKfMRqRj/GEt4pU7D3Q49loQ5ilt7DwvxHjlhKSs2LUu+uQec301CSW2wS1EuDkIP0E
  iueBKeHADOweCsIbWxYDo1rrv1wvoIP34d0ffHp1eYGiRlFdVEMRE7DtV1YmRNovMIIBQQYJKoZIhvcNAQcBoIIBMgSCAS4wggEq
  MIIBJgYLKoZIhvcNAQwKAQKgge8wgewwVwYJKoZIhvcNAQUNMEowKQYJKoZIhvcNAQUMMBwECJFEJhkammgXAgIIADAMBggqhkiG
  9w0CCQUAMB0GCWCGSAFlAwQBKgQQgSVrqeEORI7p8s7cQKJvrwSBkMonKfp/umo98iYUoW+BSKIo+cwZ32LELL5it7sLNWnPFfn+
  G/VMIJupK81WgvoDVod5FtEXnkuI9VArrUGHTrpOTABs99TLuP6hj50fVzKn/+p1dUjWadcVkfkUvcpWNUhoY2hk6wEKfPxsLIx7
  I0qV8emPC2J9S/NDFMkjQJWSmeP5sSFdp2XT5z64Xx835jElMCMGCSqGSIb3DQEJFTEWBBTBpl9eDHiyrVniLklyWObHQN62bDBB
  MDEwDQYJYIZIAWUDBAIBBQAEIADvPn0+zMuQC05gZYeWFBO/q2QHlaiiha8HXdU/LfrvBAjrehYCe0oihwICCAA=`,
  'base64',
);

/** The same file, made so that whoever opens it is busy for minutes: it wants two billion rounds in place of 2048. */
export function aSlowCertificate() {
  const rounds = Buffer.from('02047fffffff', 'hex');
  const file = Buffer.concat([certificate.subarray(0, -4), rounds]);
  // The file and its last part are two bytes longer now, and say how long they are.
  file.writeUInt16BE(file.readUInt16BE(2) + 2, 2);
  const lastPart = certificate.length - 67;
  file.writeUInt8(file.readUInt8(lastPart + 1) + 2, lastPart + 1);
  return file;
}
