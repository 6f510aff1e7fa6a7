/*
 * Translates between simple payment data and the nested messages of Nequi. buildRequestBody makes
 * the body of a status query from the client's fields, or passes on a message that the client
 * built itself. normalizeStatus takes the response apart and reduces its codes and words to
 * approved, pending, rejected or unknown. Neither sends anything or keeps state between calls.
 */
import { settings } from '../../config/settings.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { asJsonRecord, type JsonRecord, omitEmpty, pick } from '../../utils/input.ts';

/**
 * Null, undefined and the empty text are absent, while 0 and false are present.
 */
const isPresent = (value: unknown) => (value ?? '') !== '';

/** Request body for the status of a payment. A client can also send the complete Nequi message itself. */
export function buildRequestBody(payment: JsonRecord): JsonRecord {
  // The first form found wins, and the payment's other fields are then ignored. A requestMessage
  // gets its wrapper here, whereas a payment with RequestMessage already is the complete body. An
  // empty rawBody does not count, and the message is built from the fields.
  if (payment.requestMessage) return { RequestMessage: payment.requestMessage };
  if (payment.RequestMessage) return payment;
  if (Object.keys(asJsonRecord(payment.rawBody)).length > 0) return asJsonRecord(payment.rawBody);

  // Channel and client ID are defaults that the payment may override. The service name and
  // operation come from the settings alone.
  const { channel, clientId, serviceName, serviceOperation } = settings.nequi;
  return {
    RequestMessage: {
      RequestHeader: {
        Channel: payment.channel || channel,
        RequestDate: new Date().toISOString(),
        MessageID: payment.messageId || crypto.randomUUID(),
        ClientID: payment.clientId || clientId,
        Destination: {
          ServiceName: serviceName,
          ServiceOperation: serviceOperation,
          ServiceRegion: 'C001',
          ServiceVersion: '1.0.0',
        },
      },
      RequestBody: { any: { getStatusPaymentRQ: statusRequestOf(payment) } },
    },
  };
}

/**
 * The order is the priority: if a payment has both trnId and reference, trnId is used.
 */
const TRANSACTION_NAMES = ['transactionId', 'transaction_id', 'trnId', 'reference', 'referenceCode'];

function statusRequestOf(payment: JsonRecord): JsonRecord {
  const transactionId = TRANSACTION_NAMES.map(name => payment[name]).find(isPresent);
  if (!transactionId) {
    throw new IntegrationError(
      400,
      'Debes enviar transactionId, trnId o reference para validar el pago Nequi.',
    );
  }
  // The same ID is sent under two names. Optional fields that the client left out are dropped
  // instead of being sent empty.
  return omitEmpty({
    trnId: transactionId,
    transactionId,
    codeQR: payment.codeQR || payment.qrCode,
    phoneNumber: payment.phoneNumber || payment.phone,
    value: payment.amount,
    ...pick(payment, ['reference1', 'reference2', 'reference3']),
  });
}

/**
 * Words must be in upper case here, because normalizeStatus converts the received status before
 * comparing. A status missing from these lists is reported as unknown, with all three flags false.
 */
const STATUS_CODES = {
  approved: ['35', 'APPROVED', 'APPROVE', 'SUCCESS', 'SUCCEEDED', 'PAID', 'COMPLETED'],
  pending: ['33', '34', 'PENDING', 'PROCESSING', 'CREATED'],
  rejected: [
    ...['36', '37', '38', 'REJECTED', 'DECLINED'],
    ...['FAILED', 'CANCELED', 'CANCELLED', 'EXPIRED'],
  ],
};

/** Payment status from a Nequi response, which has several formats. */
export function normalizeStatus(raw: unknown) {
  // Each level goes through asJsonRecord, so that a response without the nested message can still
  // be searched for the flat fields.
  const reply = asJsonRecord(raw);
  const message = asJsonRecord(reply.ResponseMessage);
  const payment = asJsonRecord(asJsonRecord(asJsonRecord(message.ResponseBody).any).getStatusPaymentRS);
  const header = asJsonRecord(asJsonRecord(message.ResponseHeader).Status);
  const first = (...values: unknown[]) => values.find(isPresent) ?? null;

  // The nested payment fields come before the flat ones, so a general status of the reply does not
  // hide that of the payment.
  const said = first(
    ...[payment.status, payment.statusCode, payment.transactionStatus],
    ...[reply.status, reply.statusCode, reply.transactionStatus, reply.paymentStatus],
  );
  // A numeric code is compared as text: 35 becomes '35', which means approved. Without any status
  // this is an empty text.
  const rawStatus = String(said ?? '').trim();
  const [status = 'unknown'] =
    Object.entries(STATUS_CODES).find(([, codes]) => codes.includes(rawStatus.toUpperCase())) ?? [];
  return {
    status,
    rawStatus,
    approved: status === 'approved',
    pending: status === 'pending',
    rejected: status === 'rejected',
    transactionId: first(payment.trnId, payment.transactionId, reply.transactionId, reply.trnId),
    message: first(header.StatusDesc, payment.message, reply.message, reply.description),
  };
}
